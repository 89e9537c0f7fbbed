import type { Locale } from '@contract/keys'
import type { BookBrief, ChallengeBook, ChallengeSlot, Day, Id } from '@contract/records'
import { formatShortDay } from '@/utils/dates/dateTexts'

export const firstOpenSlot = (slots: readonly ChallengeSlot[]) => slots.find(({ source }) => !source)

/** Which place each book fills. */
export const slotsByBook = (slots: readonly ChallengeSlot[]): ReadonlyMap<Id, string> =>
  new Map(slots.flatMap(({ key, book }) => book ? [[book.userBookId, key]] : []))

/** Books that fit the place and all others; in both, those that fill another place come last. */
export function pickerGroups(
  books: readonly ChallengeBook[], matches: (book: ChallengeBook) => boolean,
  owners: ReadonlyMap<Id, string>, slot: string,
) {
  const isFree = ({ book }: ChallengeBook) => (owners.get(book.userBookId) ?? slot) === slot
  const sorted = [...books.filter(isFree), ...books.filter(book => !isFree(book))]
  return { match: sorted.filter(matches), rest: sorted.filter(book => !matches(book)) }
}

export const finishDateText = (day: Day | null | undefined, locale: Locale) => day ? formatShortDay(day, locale) : ''

/** What a `BookCover` takes of a book on a board. */
export const coverOfBrief = ({ title, author, coverUrl, coverTint }: BookBrief) =>
  ({ title, author, src: coverUrl, tint: coverTint })
