import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Book, DiscoverWhy, Id } from '@contract/records'
import { firstRow, type Db } from '../db'
import { works } from '../db/schema'
import { found } from '../http/errors'
import { bookRecord, seenBy } from '../records/books'
import { booksById } from './feed'
import { friendEntries } from './friendEntries'
import { readersAlike, tasteOf } from './known'
import { Taste, type KnownWork } from './taste'

interface Facts extends Pick<DiscoverWhy, 'readersLikeYou'> {
  book: Book
  genres: Genre[]
}

/** Why a work may suit a reader, from the same facts as the tips. */
export async function whyThisBook(db: Db, reader: Id, workId: Id): Promise<DiscoverWhy> {
  const { book, genres, readersLikeYou } = found(await firstRow<Facts>(db, sql`
    select ${bookRecord} as book, ${works.genres} as genres, (
      select json_build_object('rating', round(avg(rating)::numeric, 1), 'readers', count(*)) from work_ratings
      where work_id = ${works.id} and counts and user_id in (${readersAlike(reader)}) having count(*) > 0
    ) as "readersLikeYou"
    from works ${seenBy(reader)} where ${works.id} = ${workId}`))
  const taste = await tasteOf(db, reader)
  const others = new Taste(taste.favourites, taste.works.filter(({ id }) => id !== workId))
  const traits = { genres, authors: book.authors.map(({ id }) => id) }
  const own = others.resembling(traits)
  return {
    book,
    genres: genres.filter(genre => taste.favourites.includes(genre)),
    resembles: own && await resemblance(db, reader, own, traits),
    friends: (await friendEntries(db, reader, [workId])).get(workId) ?? [],
    readersLikeYou,
  }
}

async function resemblance(
  db: Db, reader: Id, own: KnownWork, { genres, authors }: Pick<KnownWork, 'genres' | 'authors'>,
): Promise<DiscoverWhy['resembles']> {
  const book = (await booksById(db, reader, [own.id])).get(own.id)
  return book?.myStatus ? {
    work: { id: own.id, title: own.title },
    authors: book.authors,
    coverUrl: book.coverUrl,
    coverTint: book.coverTint,
    myRating: own.rating,
    status: book.myStatus,
    sameAuthor: own.authors.some(author => authors.includes(author)),
    sharedGenres: own.genres.filter(genre => genres.includes(genre)),
  } : null
}
