import type { Visibility } from '@contract/keys'
import type { Day, ShelfPrivacy, UserBook } from '@contract/records'
import { isForOthers } from '@contract/visibility'

const longestExcerpt = 120

/** The first sentence of a review, shortened when it is long. A spoiler is never quoted. */
export function quoteExcerpt(review: string, spoiler: boolean): string | null {
  const text = review.trim().replace(/\s+/g, ' ')
  if (!text || spoiler) return null
  const sentence = [.../^.+?[.!?…](?=\s|$)/.exec(text)?.[0] ?? text]
  if (sentence.length <= longestExcerpt) return sentence.join('')

  const start = sentence.slice(0, longestExcerpt - 1)
  const lastSpace = start.lastIndexOf(' ')
  const words = lastSpace > 40 ? start.slice(0, lastSpace) : start
  return `${words.join('').replace(/[ ,;:]+$/, '')}…`
}

/** How many days a book was read, the first and the last among them. */
export function readingDays(startedOn: Day | null | undefined, finishedOn: Day | null | undefined): number | null {
  if (!startedOn || !finishedOn) return null
  const days = Math.round((Date.parse(finishedOn) - Date.parse(startedOn)) / 86_400_000)
  return days >= 0 ? days + 1 : null
}

/** Only what others may know of is offered for sharing. */
export const canShareFinished = (book: Pick<UserBook, 'status' | 'private'>, visibilities: readonly Visibility[]) =>
  book.status === 'read' && !book.private && visibilities.every(isForOthers)

/** Who may see the shelves that a book stands on. */
export function shelfVisibilities(
  { builtin, custom }: Pick<ShelfPrivacy, 'builtin' | 'custom'>, status: string, shelfId?: string | null,
): Visibility[] {
  return [...builtin, ...custom]
    .filter(({ key, id }) => key === status || (!!shelfId && (id === shelfId || key === shelfId)))
    .map(({ effective }) => effective)
}
