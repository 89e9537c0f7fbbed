import { beingBuilt, page } from '../page'

export const homeRoutes = [
  page('/home', beingBuilt, { layout: 'tabs', darkTop: true }),
  page('/home/customize', beingBuilt),
  page('/goals', beingBuilt),
  page('/streak', beingBuilt),
]
