import { normalizeIsbn } from '@contract/isbn'
import type { Book, Id } from '@contract/records'

/** Adds a text to the start of the recent searches, and removes the same text in other capitals. */
export function addRecentSearch(list: string[], text: string, max = 6): string[] {
  const newSearch = text.trim()
  if (newSearch.length < 2) return list
  const otherSearches = list.filter(search => search.toLowerCase() !== newSearch.toLowerCase())
  return [newSearch, ...otherSearches].slice(0, max)
}

export interface FoundAuthor {
  id: Id
  name: string
  /** Number of results by this author. */
  books: number
  /** Number of these results that are on the reader's shelves. */
  inShelf: number
}

/** Returns the authors with the most results. */
export function topAuthors(results: readonly Book[], max = 3): FoundAuthor[] {
  const authorById = new Map<Id, FoundAuthor>()
  for (const { authors, myStatus } of results) {
    for (const { id, name } of authors) {
      const author = authorById.get(id) ?? { id, name, books: 0, inShelf: 0 }
      author.books++
      if (myStatus) author.inShelf++
      authorById.set(id, author)
    }
  }
  return [...authorById.values()].sort((a, b) => b.books - a.books).slice(0, max)
}

/** Returns the query of a search page. The book beside the results stays open as long as the text is the same. */
export function searchRouteQuery(text: string, { q, book }: Record<string, unknown>): { q: string, book?: string } {
  return typeof book === 'string' && q === text ? { q: text, book } : { q: text }
}

/** Whether a text looks like an ISBN, even if its check digit is wrong. */
export const isIsbn = (text: string): boolean => /^(\d{13}|\d{9}[\dX])$/.test(normalizeIsbn(text))
