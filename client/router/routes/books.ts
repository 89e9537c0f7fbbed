import { beingBuilt, page } from '../page'

export const booksRoutes = [
  page('/search', beingBuilt, { layout: 'tabs' }),
  page('/search/manual', beingBuilt),
  page('/scan', beingBuilt),
  page('/book/:id()', beingBuilt),
  page('/author/:id()', beingBuilt, { layout: 'tabs' }),
]
