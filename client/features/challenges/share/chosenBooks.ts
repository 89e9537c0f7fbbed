import type { Id } from '@contract/records'
import type { ChallengeShare, ShareBook } from './shareModel'

/** Maximum number of covers. Finished challenges show them as a fan, others as a row. */
export const maxShareCovers = ({ finished }: ChallengeShare) => finished ? 3 : 4

export const defaultShareBooks = (books: readonly ShareBook[], max: number): Id[] =>
  books.filter(book => book.shareable).slice(0, max).map(({ id }) => id)

export function toggleShareBook(chosen: readonly Id[], { id, shareable }: ShareBook, max: number): Id[] {
  if (chosen.includes(id) && shareable) return chosen.filter(chosenId => chosenId !== id)
  const canAdd = shareable && chosen.length < max
  return canAdd ? [...chosen, id] : [...chosen]
}

/** Returns the selected books that still exist and may be shown. */
export const resolveShareBooks = (books: readonly ShareBook[], chosen: readonly Id[], max: number): ShareBook[] =>
  [...new Set(chosen)]
    .map(id => books.find(book => book.id === id && book.shareable))
    .filter(book => book !== undefined)
    .slice(0, max)
