import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Book, DiscoverWhy, Id } from '@contract/records'
import { withAvoidedTopics } from '../books/warnings'
import { firstRow, sqlArray, type Db } from '../db'
import { requireFound } from '../http/errors'
import { bookRecord, viewerJoins } from '../records/bookRecords'
import { loadFriendEntries, loadFriends } from './friends'
import { loadReaderProfile } from './readerProfile'
import type { Traits } from './similarityIndex'
import type { ReaderWork } from './taste'

interface WhyRow extends Pick<DiscoverWhy, 'readersLikeYou'> { book: Book, genres: Genre[], tags: string[] }

/** Explains why a work suits a reader. The same comparison selects the reason on cards, so both name the same book. */
export async function loadTipExplanation(db: Db, reader: Id, workId: Id): Promise<DiscoverWhy> {
  const { taste, similarReaderIds } = await loadReaderProfile(db, reader, workId)
  const { book, genres, tags, readersLikeYou } = requireFound(await firstRow<WhyRow>(db, sql`
    select ${withAvoidedTopics(bookRecord, reader)} as book, works.genres as genres, works.tags as tags,
      ${ratingBy(similarReaderIds)} as "readersLikeYou"
    from works ${viewerJoins(reader)} where works.id = ${workId}`))
  const traits = { id: workId, genres, tags, authors: book.authors.map(({ id }) => id) }
  const similarBook = taste.findMostSimilar(traits)
  const resembles = similarBook && await loadResemblance(db, reader, traits, similarBook)
  const friendEntries = await loadFriendEntries(db, reader, await loadFriends(db, reader), [workId])
  return {
    book,
    genres: genres.filter(genre => taste.favourites.includes(genre)),
    resembles,
    friends: friendEntries.get(workId) ?? [],
    readersLikeYou,
  }
}

/** The average rating of a work by these readers, for a query with `works`. Null if none of them has rated it. */
const ratingBy = (readers: readonly Id[]) => sql`(
  select json_build_object('rating', round(avg(rating)::numeric, 1), 'readers', count(*)) from work_ratings
  where work_id = works.id and counts and user_id = any(${sqlArray(readers, 'uuid')}) having count(*) > 0)`

async function loadResemblance(db: Db, reader: Id, work: Traits, similarBook: ReaderWork) {
  const { id, title, authors, coverUrl, coverTint } = requireFound(await firstRow<{ book: Book }>(db, sql`
    select ${bookRecord} as book from works ${viewerJoins(reader)} where works.id = ${similarBook.id}`)).book
  return {
    work: { id, title },
    authors,
    coverUrl,
    coverTint,
    myRating: similarBook.rating,
    // A rated book on no shelf counts as read.
    status: similarBook.status ?? 'read',
    sameAuthor: similarBook.authors.some(author => work.authors.includes(author)),
    sharedGenres: similarBook.genres.filter(genre => work.genres.includes(genre)),
  }
}
