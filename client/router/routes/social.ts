import { beingBuilt, page } from '../page'

export const socialRoutes = [
  page('/buddy', beingBuilt, { layout: 'tabs' }),
  page('/buddy/start', beingBuilt),
  page('/buddy/read/:id()', beingBuilt),
  page('/buddy/read/:id()/chat', beingBuilt),
  page('/buddy/read/:id()/share', beingBuilt),
  page('/buddy/club/new', beingBuilt),
  page('/buddy/club/:id()', beingBuilt, { layout: 'tabs' }),
  page('/buddy/find', beingBuilt),
  page('/buddy/friends', beingBuilt),
  page('/buddy/u/:username()', beingBuilt),
  page('/buddy/recommend', beingBuilt),
  page('/buddy/together/:userId()', beingBuilt),
  page('/v/:username()', beingBuilt),
  page('/profile', beingBuilt, { layout: 'tabs', darkTop: true }),
  page('/share/profile', beingBuilt),
]
