import { sql } from 'drizzle-orm'
import type { Genre, Status } from '@contract/keys'
import type { Book, DiscoverWhy, Id } from '@contract/records'
import { firstRow, list, type Db } from '../db'
import { works } from '../db/schema'
import { found } from '../http/errors'
import { bookRecord, seenBy } from '../records/books'
import { friendEntries } from './friendEntries'
import { readersAlike } from './known'
import { pairsOf, type Traits } from './taste'

interface Facts extends Pick<DiscoverWhy, 'readersLikeYou'> {
  book: Book
  genres: Genre[]
  favourites: Genre[]
}

/** Why a work may suit a reader, from the same facts as the tips. */
export async function whyThisBook(db: Db, reader: Id, workId: Id): Promise<DiscoverWhy> {
  const { book, genres, favourites, readersLikeYou } = found(await firstRow<Facts>(db, sql`
    select ${bookRecord} as book, ${works.genres} as genres,
      (select favourite_genres from reader_settings where user_id = ${reader}) as favourites, (
      select json_build_object('rating', round(avg(rating)::numeric, 1), 'readers', count(*)) from work_ratings
      where work_id = ${works.id} and counts and user_id in (${readersAlike(reader)}) having count(*) > 0
    ) as "readersLikeYou"
    from works ${seenBy(reader)} where ${works.id} = ${workId}`))
  return {
    book,
    genres: genres.filter(genre => favourites.includes(genre)),
    resembles: await resemblance(db, reader, workId, { genres, authors: book.authors.map(({ id }) => id) }),
    friends: (await friendEntries(db, reader, [workId])).get(workId) ?? [],
    readersLikeYou,
  }
}

const statusOrder: readonly Status[] = ['read', 'reading', 'tbr', 'paused', 'dnf']

/** The own book most like a work, by an author or a pair of genres: the best rated one. */
async function resemblance(
  db: Db, reader: Id, workId: Id, { genres, authors }: Traits,
): Promise<DiscoverWhy['resembles']> {
  const pairs = pairsOf(genres).map(pair => sql`union all select id from works where genres @> ${list(pair, 'text')}`)
  const own = await firstRow<{ book: Book, genres: Genre[], rating: number | null }>(db, sql`
    select ${bookRecord} as book, ${works.genres} as genres,
      (select rating from work_ratings where user_id = ${reader} and work_id = ${works.id}) as rating
    from works ${seenBy(reader)} where ${works.id} = (
      select own.work_id from user_books own
        left join work_ratings rated on rated.user_id = ${reader} and rated.work_id = own.work_id
      where own.user_id = ${reader} and own.newest and own.work_id <> ${workId} and own.work_id in (
        select work_id from work_authors where author_id = any(${list(authors, 'uuid')}) ${sql.join(pairs, sql` `)})
      order by coalesce(rated.rating, 0) desc, array_position(${list(statusOrder, 'text')}, own.status),
        own.finished_on desc nulls last, own.work_id
      limit 1)`)
  return own?.book.myStatus ? {
    work: { id: own.book.id, title: own.book.title },
    authors: own.book.authors,
    coverUrl: own.book.coverUrl,
    coverTint: own.book.coverTint,
    myRating: own.rating,
    status: own.book.myStatus,
    sameAuthor: own.book.authors.some(({ id }) => authors.includes(id)),
    sharedGenres: own.genres.filter(genre => genres.includes(genre)),
  } : null
}
