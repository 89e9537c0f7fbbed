import type { Visibility } from '@contract/keys'
import type { Book, MemberItem, PublicItem, ShelfEntry, UserBook } from '@contract/records'
import { parseDayKey } from '../dates/days'

export { visibilities as shareVisibilities } from '@contract/keys'

export const visibilityIcons = {
  everyone: 'globe',
  friends: 'buddy',
  private: 'lock',
} as const satisfies Record<Visibility, string>

/** The tab that a shelf of a shared bookcase stands for. Guests know own shelves by a reference only. */
export function shelfKey({ key, id, ref }: Pick<ShelfEntry, 'key' | 'id' | 'ref'>): string {
  return key === 'custom' ? id ?? ref ?? '' : key
}

/** An item that a signed-in visitor sees, as a book that the bookcase can sort and place. */
export const shelfItemUserBook = (item: MemberItem, index: number): UserBook =>
  placeholder(item, `s${index}`, item.book)

/** An item that a guest sees. Its cover is known by its place in the shared list, while the link is alive. */
export function publicItemUserBook(item: PublicItem, index: number, token?: string | null): UserBook {
  const version = item.coverVersion ? `?v=${item.coverVersion}` : ''
  return placeholder(item, `p${index}`, {
    id: `p${index}`,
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

function placeholder(item: PublicItem | MemberItem, id: string, book: Book): UserBook {
  // The reader's own midnight: that of another time zone may still lie in the month before.
  const added = parseDayKey(item.addedMonth).toISOString()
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
    createdAt: added,
    updatedAt: added,
  }
}
