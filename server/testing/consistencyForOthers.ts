/*
 * Compares what a reader sees of their own shared data with what a friend and a guest receive. The
 * share link comes first, because its token is part of the paths of both shared views. As in
 * `consistency.ts`, only figures with differing values are returned.
 */
import type {
  Day, MemberCase, PersonProfile, ProfileShareData, PublicCase, ShelfShareLink, StatsComparison,
} from '@contract/records'
import { onlyInconsistent, type FiguresThatMustAgree } from './consistency'
import type { TestReader } from './people'

/** Finds figures that differ between responses about a reader, whatever the reader hides from others. */
export async function findInconsistenciesForOthers(
  reader: TestReader, friend: TestReader, today: Day,
): Promise<FiguresThatMustAgree> {
  const year = Number(today.slice(0, 4))
  const link = await reader.get<ShelfShareLink>('/share-link')
  const preview = await reader.get<PublicCase>('/share-link/preview')
  const friendView = await friend.get<MemberCase>(`/k/${link.token}`)
  const guestView = await friend.get<PublicCase>(`/public/k/${link.token}`)
  const shareData = await reader.get<ProfileShareData>('/me/share')
  const profile = await friend.get<PersonProfile>(`/social/users/${reader.username}?today=${today}`)
  // Null means that the profile does not show the number. The comparison is then not requested,
  // and null is compared with null.
  const comparison = profile.booksThisYear === null ? null
    : await friend.get<StatsComparison>(`/stats/compare?a=year:${year}&b=friend:${reader.username}&today=${today}`)
  const { books, pages, shelves } = friendView.totals
  // Empty shelves are removed from the link's list before comparing. Books are counted by id on
  // custom shelves and by `tab` on the others, so one book can count on several shelves.
  return onlyInconsistent({
    'bookcase for guests': [preview, guestView],
    'shared books and shelves': [
      { books, shelves }, link.totals, guestView.totals,
      { books: friendView.books.length, shelves: friendView.shelves.length },
    ],
    'books on shared shelves': [
      friendView.shelves.map(({ count }) => count), guestView.shelves.map(({ count }) => count),
      link.shown.map(({ count }) => count).filter(count => count > 0),
      friendView.shelves.map(({ key, id }) =>
        friendView.books.filter(book => id ? book.shelves.includes(id) : book.tab === key).length),
    ],
    'finished books for everybody': [shareData.books, friendView.books.filter(({ tab }) => tab === 'read').length],
    'pages for everybody': [shareData.pages, pages],
    'books this year, for friends': [profile.booksThisYear, comparison && comparison.b.totals.books],
  })
}
