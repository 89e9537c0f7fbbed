import { normalizeIsbn } from '@contract/isbn'
import type { Book, Id } from '@contract/records'

/** Puts a search at the head of the recent ones, where the same text in other capitals gives way to it. */
export function addRecentSearch(list: string[], text: string, max = 6): string[] {
  const added = text.trim()
  if (added.length < 2) return list
  return [added, ...list.filter(other => other.toLowerCase() !== added.toLowerCase())].slice(0, max)
}

export interface FoundAuthor {
  id: Id
  name: string
  /** How many of the results the author wrote. */
  books: number
  /** How many of those the reader has. */
  inShelf: number
}

/** The authors of most results, those met first in front. */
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

/** The address of a search. The book that lies open beside the results stays open while the text is the same. */
export function searchRouteQuery(text: string, { q, book }: Record<string, unknown>): { q: string, book?: string } {
  return typeof book === 'string' && q === text ? { q: text, book } : { q: text }
}

/** Whether a text looks like an ISBN. A mistyped one does too: it is meant as one all the same. */
export const isIsbn = (text: string): boolean => /^(\d{13}|\d{9}[\dX])$/.test(normalizeIsbn(text))
