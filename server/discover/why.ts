import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Book, DiscoverWhy, Id } from '@contract/records'
import { withAvoided } from '../books/warnings'
import { firstRow, list, type Db } from '../db'
import { found } from '../http/errors'
import { bookRecord, seenBy } from '../records/bookRecords'
import { friendEntries, friendsOf } from './friends'
import { standingOf } from './known'
import type { Traits } from './likeness'
import type { KnownWork } from './taste'

interface Facts extends Pick<DiscoverWhy, 'readersLikeYou'> {
  book: Book
  genres: Genre[]
  tags: string[]
}

/** Why a work may suit a reader, by the same taste as the tips: the sheet names the book that the card names. */
export async function whyThisBook(db: Db, reader: Id, workId: Id): Promise<DiscoverWhy> {
  const { taste, readersAlike } = await standingOf(db, reader, workId)
  const { book, genres, tags, readersLikeYou } = found(await firstRow<Facts>(db, sql`
    select ${withAvoided(bookRecord, reader)} as book, works.genres as genres, works.tags as tags, (
      select json_build_object('rating', round(avg(rating)::numeric, 1), 'readers', count(*)) from work_ratings
      where work_id = works.id and counts and user_id = any(${list(readersAlike, 'uuid')}) having count(*) > 0
    ) as "readersLikeYou"
    from works ${seenBy(reader)} where works.id = ${workId}`))
  const traits = { id: workId, genres, tags, authors: book.authors.map(({ id }) => id) }
  const own = taste.mostLike(traits)
  return {
    book,
    genres: genres.filter(genre => taste.favourites.includes(genre)),
    resembles: own && await resemblance(db, reader, traits, own),
    friends: (await friendEntries(db, reader, await friendsOf(db, reader), [workId])).get(workId) ?? [],
    readersLikeYou,
  }
}

async function resemblance(db: Db, reader: Id, work: Traits, own: KnownWork): Promise<DiscoverWhy['resembles']> {
  const { id, title, authors, coverUrl, coverTint } = found(await firstRow<{ book: Book }>(db, sql`
    select ${bookRecord} as book from works ${seenBy(reader)} where works.id = ${own.id}`)).book
  return {
    work: { id, title },
    authors,
    coverUrl,
    coverTint,
    myRating: own.rating,
    // Rated, but on no shelf: read elsewhere.
    status: own.status ?? 'read',
    sameAuthor: own.authors.some(author => work.authors.includes(author)),
    sharedGenres: own.genres.filter(genre => work.genres.includes(genre)),
  }
}
