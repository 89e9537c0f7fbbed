import { normalizeIsbn } from '@contract/isbn'
import type { Book, Id } from '@contract/records'

/** Adds a search to the front of the recent ones, and removes the same text in other capitals. */
export function addRecentSearch(list: string[], text: string, max = 6): string[] {
  const added = text.trim()
  if (added.length < 2) return list
  return [added, ...list.filter(other => other.toLowerCase() !== added.toLowerCase())].slice(0, max)
}

export interface FoundAuthor {
  id: Id
  name: string
  /** Number of results by this author. */
  books: number
  /** Number of those that are in the reader's library. */
  inShelf: number
}

/** Returns the authors with the most results. */
export function topAuthors(results: readonly Book[], max = 3): FoundAuthor[] {
  const found = new Map<Id, FoundAuthor>()
  for (const { authors, myStatus } of results) {
    for (const { id, name } of authors) {
      const author = found.get(id) ?? { id, name, books: 0, inShelf: 0 }
      author.books++
      if (myStatus) author.inShelf++
      found.set(id, author)
    }
  }
  return [...found.values()].sort((a, b) => b.books - a.books).slice(0, max)
}

/** Returns the query of a search page. The book beside the results stays open as long as the text is the same. */
export function searchRouteQuery(text: string, { q, book }: Record<string, unknown>): { q: string, book?: string } {
  return typeof book === 'string' && q === text ? { q: text, book } : { q: text }
}

/** Whether a text looks like an ISBN, even if its check digit is wrong. */
export const isIsbn = (text: string): boolean => /^(\d{13}|\d{9}[\dX])$/.test(normalizeIsbn(text))
