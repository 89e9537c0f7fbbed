import { beingBuilt, page } from '../page'

export const challengesRoutes = [
  page('/challenges', beingBuilt, { layout: 'tabs' }),
  page('/challenges/:id()', beingBuilt),
  page('/challenges/:id()/share', beingBuilt),
  page('/challenges/season', beingBuilt, { darkTop: true }),
  page('/challenges/badges', beingBuilt),
  page('/challenges/badges/:key()/share', beingBuilt),
  page('/challenges/color/:userBookId()', beingBuilt),
]
