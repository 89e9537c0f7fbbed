/*
 * Builds an author's page for one reader and stores whether that reader follows the author. The
 * page comes from a single query: it gathers the author's works with the reader's status and
 * rating once, then derives the totals and the JSON list from that set. The record builders refer
 * to table names and aliases such as `mine` and `work_ratings`, so they work only inside a query
 * that provides these.
 */
import { and, eq, sql, type SQL } from 'drizzle-orm'
import type { Author, AuthorBook, Id } from '@contract/records'
import type { AuthorFollow } from '@contract/requests/books'
import { firstRow, queryJson, type Db, type JsonText } from '../db'
import { authorFollows, works } from '../db/schema'
import { requireFound } from '../http/errors'
import { coverTint, coverUrl, knownPercent, readerCount, viewerJoins, titleForViewer } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'

const bookOfAuthor = jsonObject<AuthorBook>({
  id: works.id,
  title: titleForViewer,
  authors: works.authorRefs,
  coverUrl,
  coverTint,
  myStatus: sql`mine.status`,
  myRating: sql`work_ratings.rating`,
  myPercent: knownPercent(sql`mine`),
})

/**
 * `authorWorks` must name a relation with the columns used here, such as `on_shelf`, `finished`,
 * `readers` and `year`. Unrated works don't affect `myAverage`: ratings 4.5 and 3 give 3.75,
 * rounded to 3.8, and no ratings give null.
 */
const authorRecord = (authorWorks: SQL) => jsonObject<Author>({
  id: sql`authors.id`,
  name: sql`name`,
  birthDate: sql`birth_date`,
  deathDate: sql`death_date`,
  booksCount: sql`(select count(*) from ${authorWorks})`,
  inLibrary: sql`(select count(*) from ${authorWorks} where on_shelf)`,
  myAverage: sql`(select round(avg(rating)::numeric, 1) from ${authorWorks})`,
  following: sql`author_follows.author_id is not null`,
  notify: sql`coalesce(notify, false)`,
  toGo: sql`(select count(*) from ${authorWorks} where not finished)`,
  books: sql`(
    select coalesce(json_agg(record order by readers desc, year desc nulls last, id), '[]') from ${authorWorks})`,
})

/** Returns an author with all their works, the most widely read first. */
export async function loadAuthorPage(db: Db, reader: Id, authorId: Id): Promise<JsonText<Author>> {
  // `finished` looks at all of the reader's readings of a work, so one with status `read` is
  // enough, whatever status `mine` has.
  return requireFound(await queryJson<Author>(db, sql`
    with author_works as materialized (
      select ${bookOfAuthor} as record, works.id, works.first_published as year, work_ratings.rating,
        mine.id is not null as on_shelf, ${readerCount(works.id)} as readers,
        works.id in (select work_id from user_books where user_id = ${reader} and status = 'read') as finished
      from works ${viewerJoins(reader)}
        left join work_ratings on work_ratings.work_id = works.id and work_ratings.user_id = ${reader}
      where works.id in (select work_id from work_authors where author_id = ${authorId})
    )
    select ${authorRecord(sql`author_works`)} from authors
      left join author_follows on author_id = authors.id and author_follows.user_id = ${reader}
    where authors.id = ${authorId}`))
}

/** Follows or unfollows an author. Readers who turn on notifications also follow the author. */
export async function updateAuthorFollow(db: Db, reader: Id, authorId: Id, request: AuthorFollow) {
  requireFound(await firstRow(db, sql`select from authors where id = ${authorId}`))
  const { notify } = request
  // `notify` wins: a request with `following` false and `notify` true still follows.
  const following = request.following || notify
  if (!following) {
    await db.delete(authorFollows).where(and(eq(authorFollows.userId, reader), eq(authorFollows.authorId, authorId)))
    return { following, notify }
  }
  // Keeps the start date while notifications stay on, and takes the newly proposed one if they
  // were off. `author_follows` stands for the row before the update.
  const notifySince = sql`case when author_follows.notify then author_follows.notify_since else excluded.notify_since end`
  await db.insert(authorFollows).values({ userId: reader, authorId, notify })
    .onConflictDoUpdate({ target: [authorFollows.userId, authorFollows.authorId], set: { notify, notifySince } })
  return { following, notify }
}
