import { normalizeIsbn } from '@contract/isbn'
import { isIsbn } from '@/utils/books/searchTexts'

/** Where a book that nobody found is added, with what the reader has typed of it. */
export function manualEntryPath(query: string): string {
  const [key, value] = isIsbn(query) ? ['isbn', normalizeIsbn(query)] : ['title', query.trim()]
  return `/search/manual?${key}=${encodeURIComponent(value)}`
}
