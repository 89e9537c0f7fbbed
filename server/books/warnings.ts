import { sql, type SQL } from 'drizzle-orm'
import type { Book } from '@contract/records'
import type { Viewer } from '../records/bookRecords'

/** Whether a review counts in what is told of a work; for a query with its book, reader and their settings. */
export const isReviewCounted = sql`review_counts(
  user_books.level, reviews.visibility, reader_settings.reviews_visibility, users.erasure_at)`

/**
 * The record of a work with what the reader would rather avoid and others warn of, where there is such a thing. For a
 * query with `works`.
 */
export function withAvoidedTopics(book: SQL<Book>, reader: Viewer): SQL<Book> {
  return sql`(
    select case when topics is null then book else (book::jsonb || jsonb_build_object('avoid', topics))::json end
    from (
      select ${book} as book, warned_topics(works.id, (select topics_avoided_by(${reader}::uuid))) as topics
      offset 0
    ) marked)`
}
