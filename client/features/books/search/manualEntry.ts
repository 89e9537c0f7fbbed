import { normalizeIsbn } from '@contract/isbn'
import { isIsbn } from '@/utils/books/searchTexts'

/** Returns the path of the form for adding a missing book, filled in with the typed title or ISBN. */
export function manualEntryPath(query: string): string {
  const [key, value] = isIsbn(query) ? ['isbn', normalizeIsbn(query)] : ['title', query.trim()]
  return `/search/manual?${key}=${encodeURIComponent(value)}`
}
