import type { Locale } from '@contract/keys'
import type { BookBrief, ChallengeBook, ChallengeSlot, Day, Id } from '@contract/records'
import { formatShortDay } from '@/utils/dates/dateTexts'

export const firstOpenSlot = (slots: readonly ChallengeSlot[]) => slots.find(({ source }) => !source)

/** Returns the slot of each book. */
export const slotsByBook = (slots: readonly ChallengeSlot[]): ReadonlyMap<Id, string> =>
  new Map(slots.flatMap(({ key, book }) => book ? [[book.userBookId, key]] : []))

/** Returns the books that fit a slot, and the others. In both groups, books of other slots come last. */
export function pickerGroups(
  books: readonly ChallengeBook[], matches: (book: ChallengeBook) => boolean,
  owners: ReadonlyMap<Id, string>, slot: string,
) {
  const isFree = ({ book }: ChallengeBook) => (owners.get(book.userBookId) ?? slot) === slot
  const sorted = [...books.filter(isFree), ...books.filter(book => !isFree(book))]
  return { match: sorted.filter(matches), rest: sorted.filter(book => !matches(book)) }
}

export const finishDateText = (day: Day | null | undefined, locale: Locale) => day ? formatShortDay(day, locale) : ''

/** Props of `BookCover` for a book of a challenge. */
export const coverOfBrief = ({ title, author, coverUrl, coverTint }: BookBrief) =>
  ({ title, author, src: coverUrl, tint: coverTint })
