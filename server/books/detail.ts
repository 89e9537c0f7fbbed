/*
 * Loads a work's page data for one reader in a single query. The reviews are gathered once with
 * two flags: one decides which are listed, the other which ones feed the moods, pace and warnings.
 * The subqueries at the end read those rows, so they only work inside that query. Initials are
 * added afterwards in TypeScript, and the book's own fields are merged with the details.
 */
import { sql } from 'drizzle-orm'
import { initialOf } from '@contract/characters'
import { moods, paces, warningTopics } from '@contract/keys'
import type { Book, BookDetail, Id, LatestReview } from '@contract/records'
import { firstRow, sqlArray, type Db } from '../db'
import { requireFound } from '../http/errors'
import { bookRecord, viewerJoins, userBookRecord } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { hasOnlyImportedMoods, seesReview } from '../visibility'
import { isReviewCounted, withAvoidedTopics } from './warnings'

const maxLatestReviews = 4

/** Whether a review is worth listing. Reviews with only moods count in the figures, but would show just a name. */
const hasRatingOrText = sql`(user_books.rating is not null or reviews.text ~ '\\S')`

/**
 * The query's column aliases must match these keys. They are quoted where they contain capitals,
 * because Postgres would otherwise lowercase them.
 */
type BookDetailRow = { book: Book, latestReviews: Omit<LatestReview, 'initial'>[] }
  & Omit<BookDetail, keyof Book | 'latestReviews'>

/** Returns a work with the reviews, moods and warnings that this reader may see. */
export async function loadBookDetail(db: Db, reader: Id, workId: Id): Promise<BookDetail> {
  const reviewed = sql`
    select reviews.*, user_books.rating, user_books.user_id, users.display_name,
      ${seesReview(reader)} and not ${hasOnlyImportedMoods} and ${hasRatingOrText} as is_shown, ${isReviewCounted} as is_counted
    from reviews join user_books on user_books.id = reviews.user_book_id
      join users on users.id = user_books.user_id join reader_settings on reader_settings.user_id = users.id
    where user_books.work_id = ${workId}`
  // A work without reviews still gives a row, with empty lists, zero counts and a null pace. The
  // coalesce is needed because json_agg returns null for no rows. A reader whose warning display
  // is "never" gets no topics and a count of 0.
  const { book, latestReviews, ...details } = requireFound(await firstRow<BookDetailRow>(db, sql`
    with reviewed as materialized (${reviewed}), warned as (${warnedTopics(reader)})
    select ${withAvoidedTopics(bookRecord, reader)} as book, works.description as description,
      (select ${userBookRecord()} from user_books where user_books.id = mine.id) as "myBook",
      array(${moodsByFrequency}) as moods, (${mostCommonPace}) as pace,
      array(select topic from warned) as "commonWarnings",
      (select count(*)::int from warned) as "warningsCount",
      (select count(*)::int from reviewed where is_shown) as "reviewsCount",
      coalesce((select json_agg(record) from (${latestReviewRecords}) latest), '[]') as "latestReviews"
    from works ${viewerJoins(reader)} where works.id = ${workId}`))
  const withInitials = latestReviews.map(review => ({ ...review, initial: initialOf(review.displayName) }))
  return { ...book, ...details, latestReviews: withInitials }
}

// These subqueries use `reviewed` from the query above. Equally common values keep their usual order.

const warnedTopics = (reader: Id) => sql`
  select topic from reviewed cross join json_to_recordset(warnings::json) as warning (topic text)
  where is_counted and 'never' <> (select warning_display from reader_settings where user_id = ${reader})
  group by topic order by count(*) desc, array_position(${sqlArray(warningTopics, 'text')}, topic)`

/**
 * Unnesting gives one row per mood, so a review with three moods adds one to each of them. A
 * review without moods adds nothing.
 */
const moodsByFrequency = sql`
  select mood from reviewed cross join unnest(moods) as mood where is_counted
  group by mood order by count(*) desc, array_position(${sqlArray(moods, 'text')}, mood)`

/**
 * If two paces have three reviews each, the one listed first in the contract's paces wins.
 */
const mostCommonPace = sql`
  select pace from reviewed where is_counted and pace is not null
  group by pace order by count(*) desc, array_position(${sqlArray(paces, 'text')}, pace) limit 1`

/**
 * The id settles the order of reviews created at the same time. The limit applies only to this
 * list: with seven shown reviews, four are returned while the count says seven.
 */
const latestReviewRecords = sql`
  select ${jsonObject<Omit<LatestReview, 'initial'>>({
    displayName: sql`display_name`, rating: sql`rating`, text: sql`text`, spoiler: sql`spoiler`,
  })} as record
  from reviewed where is_shown order by created_at desc, user_book_id limit ${maxLatestReviews}`
