import { beingBuilt, page } from '../page'

export const readingRoutes = [
  page('/reading/:id()/session', () => import('@/features/reading/session/SessionPage.vue'), { darkTop: true, menu: false }),
  page('/reading/:id()/session-done', beingBuilt, { darkTop: true, menu: false }),
  page('/reading/:id()/finished', beingBuilt, { darkTop: true, menu: false }),
  page('/reading/:id()/progress', beingBuilt, { darkTop: true, pageTurn: false }),
  page('/reading/:id()/more', beingBuilt, { darkTop: true, pageTurn: false }),
  page('/reading/:id()/share', beingBuilt),
  page('/reading/:id()/review', beingBuilt),
  page('/reading/:id()/review/mood', beingBuilt),
  page('/reading/:id()/review/warnings', beingBuilt),
]
