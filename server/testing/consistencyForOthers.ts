import type {
  Day, MemberCase, PersonProfile, ProfileShareData, PublicCase, ShelfShareLink, StatsComparison,
} from '@contract/records'
import { onlyInconsistent, type ReportedFigures } from './consistency'
import type { TestReader } from './people'

/** The figures on which the answers to others are apart, whatever the reader hides from them. */
export async function findInconsistenciesForOthers(
  reader: TestReader, friend: TestReader, today: Day,
): Promise<ReportedFigures> {
  const year = Number(today.slice(0, 4))
  const link = await reader.get<ShelfShareLink>('/share-link')
  const preview = await reader.get<PublicCase>('/share-link/preview')
  const shared = await friend.get<MemberCase>(`/k/${link.token}`)
  const guests = await friend.get<PublicCase>(`/public/k/${link.token}`)
  const own = await reader.get<ProfileShareData>('/me/share')
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  const compared = profile.booksThisYear === null ? null
    : await friend.get<StatsComparison>(`/stats/compare?a=year:${year}&b=friend:${reader.username}&today=${today}`)
  const { books, pages, shelves } = shared.totals
  return onlyInconsistent({
    'bookcase for guests': [preview, guests],
    'shared books and shelves': [
      { books, shelves }, link.totals, guests.totals, { books: shared.books.length, shelves: shared.shelves.length },
    ],
    'books on shared shelves': [
      shared.shelves.map(({ count }) => count), guests.shelves.map(({ count }) => count),
      link.shown.map(({ count }) => count).filter(count => count > 0),
      shared.shelves.map(({ key, id }) =>
        shared.books.filter(book => id ? book.shelves.includes(id) : book.tab === key).length),
    ],
    'finished books for everybody': [own.books, shared.books.filter(({ tab }) => tab === 'read').length],
    'pages for everybody': [own.pages, pages],
    'books this year, for friends': [profile.booksThisYear, compared && compared.b.totals.books],
  })
}
