import type { Visibility } from '@contract/keys'
import type { Book, MemberItem, PublicItem, ShelfEntry, UserBook } from '@contract/records'
import { parseDayKey } from '../dates/days'

export { visibilities as shareVisibilities } from '@contract/keys'

export const visibilityIcons = {
  everyone: 'globe',
  friends: 'buddy',
  private: 'lock',
} as const satisfies Record<Visibility, string>

/** Returns the key of a shelf in a shared bookcase. For custom shelves, guests have only a reference. */
export function shelfKey({ key, id, ref }: Pick<ShelfEntry, 'key' | 'id' | 'ref'>): string {
  return key === 'custom' ? id ?? ref ?? '' : key
}

/** Converts a book that a signed-in reader sees in a shared bookcase, for use in the bookcase components. */
export const shelfItemUserBook = (item: MemberItem, index: number): UserBook =>
  toUserBook(item, `s${index}`, item.book)

/** Converts a book that a guest sees in a shared bookcase. Its cover is requested by its index in the list. */
export function publicItemUserBook(item: PublicItem, index: number, token?: string | null): UserBook {
  const id = `p${index}`
  const version = item.coverVersion ? `?v=${item.coverVersion}` : ''
  return toUserBook(item, id, {
    id,
    title: item.title,
    authors: item.author ? [{ id: '', name: item.author }] : [],
    firstPublished: null,
    pages: null,
    coverUrl: token && item.hasCover ? `/api/public/k/${token}/cover/${index}${version}` : null,
    coverTint: item.coverTint,
    isbn: null,
    averageRating: null,
    myStatus: null,
    myUserBookId: null,
  })
}

function toUserBook(item: PublicItem | MemberItem, id: string, book: Book): UserBook {
  // Use local midnight. Midnight in UTC can still be in the previous month for the reader.
  const addedAt = parseDayKey(item.addedMonth).toISOString()
  return {
    id,
    book,
    status: item.tab,
    format: null,
    progressPage: 0,
    pageCount: null,
    percent: 0,
    rating: item.rating,
    startedOn: null,
    finishedOn: item.finishedMonth && `${item.finishedMonth}-01`,
    rereadIndex: 0,
    coverColor: item.coverColor,
    private: false,
    position: null,
    genres: [],
    tags: [],
    hasReview: false,
    minutesTotal: 0,
    secondsPerPage: null,
    lastReadAt: null,
    createdAt: addedAt,
    updatedAt: addedAt,
  }
}
