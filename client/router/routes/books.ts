import { beingBuilt, page } from '../page'

export const booksRoutes = [
  page('/search', () => import('@/features/books/search/SearchPage.vue'), { layout: 'tabs' }),
  page('/search/manual', beingBuilt),
  page('/scan', beingBuilt),
  page('/book/:id()', beingBuilt),
  page('/author/:id()', beingBuilt, { layout: 'tabs' }),
]
