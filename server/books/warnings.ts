import { sql, type SQL } from 'drizzle-orm'
import type { Book } from '@contract/records'
import type { Viewer } from '../records/bookRecords'

/** Whether a review counts in a work's public figures. Needs `reviews`, `user_books`, `users` and `reader_settings`. */
export const isReviewCounted = sql`review_counts(
  user_books.level, reviews.visibility, reader_settings.reviews_visibility, users.erasure_at)`

/**
 * Adds `avoid` to the record of a work: the topics that the reader wants to avoid and that reviews warn of. Leaves it
 * out if there are none. For queries with `works`.
 */
export function withAvoidedTopics(book: SQL<Book>, reader: Viewer): SQL<Book> {
  return sql`(
    select case when topics is null then book else (book::jsonb || jsonb_build_object('avoid', topics))::json end
    from (
      select ${book} as book, warned_topics(works.id, (select topics_avoided_by(${reader}::uuid))) as topics
      offset 0
    ) marked)`
}
