import type { Id } from '@contract/records'
import type { ChallengeShare, ShareBook } from './shareModel'

/** A finished challenge fans its covers out, any other has them in a row. */
export const maxShareCovers = ({ finished }: ChallengeShare) => finished ? 3 : 4

export const defaultShareBooks = (books: readonly ShareBook[], max: number): Id[] =>
  books.filter(book => book.shareable).slice(0, max).map(({ id }) => id)

/** The books on the picture after a tap on one, in the order of the taps. */
export function toggleShareBook(chosen: readonly Id[], { id, shareable }: ShareBook, max: number): Id[] {
  if (!shareable) return [...chosen]
  if (chosen.includes(id)) return chosen.filter(each => each !== id)
  return chosen.length < max ? [...chosen, id] : [...chosen]
}

/** Only books that are still there and may be shown, each once. */
export const resolveShareBooks = (books: readonly ShareBook[], chosen: readonly Id[], max: number): ShareBook[] =>
  [...new Set(chosen)]
    .flatMap(id => books.find(book => book.id === id && book.shareable) ?? [])
    .slice(0, max)
