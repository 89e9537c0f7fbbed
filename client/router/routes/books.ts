/*
 * Lists the pages to find, add and view books and authors.
 */
import { page } from '../page'

/**
 * `routeName` needs the empty parentheses: `/book/:id()` becomes `book-id`, but `/book/:id` would
 * keep its colon.
 */
export const booksRoutes = [
  page('/search', () => import('@/features/books/search/SearchPage.vue'), { layout: 'tabs' }),
  page('/search/manual', () => import('@/features/books/manual/ManualEntryPage.vue')),
  page('/scan', () => import('@/features/books/scan/ScanPage.vue'), { darkTop: true }),
  page('/book/:id()', () => import('@/features/books/book/BookPage.vue')),
  page('/author/:id()', () => import('@/features/books/author/AuthorPage.vue'), { layout: 'tabs' }),
]
