import type { Locale } from '@contract/keys'
import type { ChallengeBook, ChallengeSlot, Day, Id } from '@contract/records'
import { formatShortDay } from '@/utils/dates/dateTexts'

export const firstOpenSlot = (slots: readonly ChallengeSlot[]) => slots.find(({ source }) => !source)

/** Returns the slot of each book. */
export const slotsByBook = (slots: readonly ChallengeSlot[]): ReadonlyMap<Id, string> =>
  new Map(slots.flatMap(({ key, book }) => book ? [[book.userBookId, key]] : []))

/** Returns the books that fit a slot, and the others. In both groups, books of other slots come last. */
export function pickerGroups(
  books: readonly ChallengeBook[], matches: (book: ChallengeBook) => boolean,
  slotOfBook: ReadonlyMap<Id, string>, currentSlot: string,
) {
  const isInOtherSlot = ({ book }: ChallengeBook) => (slotOfBook.get(book.userBookId) ?? currentSlot) !== currentSlot
  const sortedBooks = [...books.filter(book => !isInOtherSlot(book)), ...books.filter(isInOtherSlot)]
  return { match: sortedBooks.filter(matches), rest: sortedBooks.filter(book => !matches(book)) }
}

export const finishDateText = (day: Day | null | undefined, locale: Locale) => day ? formatShortDay(day, locale) : ''
