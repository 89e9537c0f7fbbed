import { beingBuilt, page } from '../page'

export const bookcaseRoutes = [
  page('/shelf', () => import('@/features/bookcase/page/BookcasePage.vue'), { layout: 'tabs' }),
  page('/shelf/list', () => import('@/features/bookcase/list/ShelfListPage.vue'), { layout: 'tabs' }),
  page('/shelf/edit', beingBuilt),
  page('/shelf/cases', beingBuilt),
  page('/shelf/theme', beingBuilt),
  page('/shelf/share', beingBuilt),
  page('/shelf/wheel', beingBuilt),
  page('/k/:token()', beingBuilt, { public: true, menu: true }),
]
