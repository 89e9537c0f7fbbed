import type { Visibility } from '@contract/keys'
import type { Day, ShelfPrivacy, UserBook } from '@contract/records'
import { isForOthers } from '@contract/visibility'

const maxExcerptLength = 120
/** Excerpts end after a whole word, unless that makes them shorter than this. */
const minExcerptLength = 40
const firstSentence = /^.+?[.!?…](?=\s|$)/

/** Returns the first sentence of a review, shortened if it is long. Spoilers are never quoted. */
export function quoteExcerpt(review: string, spoiler: boolean): string | null {
  const text = review.trim().replace(/\s+/g, ' ')
  if (!text || spoiler) return null
  const sentence = firstSentence.exec(text)?.[0] ?? text
  const characters = [...sentence]
  if (characters.length <= maxExcerptLength) return sentence

  const start = characters.slice(0, maxExcerptLength - 1)
  const lastSpace = start.lastIndexOf(' ')
  const excerpt = lastSpace > minExcerptLength ? start.slice(0, lastSpace) : start
  const withoutPunctuation = excerpt.join('').replace(/[ ,;:]+$/, '')
  return `${withoutPunctuation}…`
}

/** Number of days from start to finish, including both. */
export function readingDays(startedOn: Day | null | undefined, finishedOn: Day | null | undefined): number | null {
  if (!startedOn || !finishedOn) return null
  const days = Math.round((Date.parse(finishedOn) - Date.parse(startedOn)) / 86_400_000)
  return days >= 0 ? days + 1 : null
}

/** Whether a finished book may be shared: not if the book or one of the given shelves is private. */
export const canShareFinished = (book: Pick<UserBook, 'status' | 'private'>, visibilities: readonly Visibility[]) =>
  book.status === 'read' && !book.private && visibilities.every(isForOthers)

/** Returns the visibilities of the shelf for a status, and of the shelf from which the reader shares a book. */
export function shelfVisibilities(
  { builtin, custom }: Pick<ShelfPrivacy, 'builtin' | 'custom'>, status: string, shelfId?: string | null,
): Visibility[] {
  return [...builtin, ...custom].filter(({ key, id }) => {
    const isChosenShelf = !!shelfId && (id === shelfId || key === shelfId)
    return key === status || isChosenShelf
  }).map(({ effective }) => effective)
}
