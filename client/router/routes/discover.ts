import { beingBuilt, page } from '../page'

export const discoverRoutes = [
  page('/discover', beingBuilt, { layout: 'tabs' }),
  page('/discover/:section()', beingBuilt, { layout: 'tabs' }),
  page('/discover/bestsellers', beingBuilt, { layout: 'tabs' }),
]
