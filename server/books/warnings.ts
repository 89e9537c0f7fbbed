import { sql, type SQL } from 'drizzle-orm'
import type { Book } from '@contract/records'
import { readerSettings, reviews, userBooks } from '../db/schema'
import type { Viewer } from '../records/bookRecords'
import { shownToOthers, stricter } from '../visibility'

/** Whether a review counts in what is told of a work; for a query with its book, reader and their settings. */
export const reviewCounts = sql`(${shownToOthers(userBooks.level)} and users.erasure_at is null
  and ${shownToOthers(stricter(reviews.visibility, readerSettings.reviewsVisibility))})`

/**
 * The record of a work with what the reader would rather avoid and others warn of, where there is such a thing. For a
 * query with `works`. Whoever has chosen no topic pays nothing for it.
 */
export function withAvoided(book: SQL<Book>, reader: Viewer): SQL<Book> {
  return sql`(
    select case when topics is null then book else (book::jsonb || jsonb_build_object('avoid', topics))::json end
    from (
      select book, case when cardinality(chosen) > 0 then (
        select json_agg(topic order by place) from (
          select topic, array_position(chosen, topic) as place
          from reviews join user_books on user_books.id = user_book_id join users on users.id = user_books.user_id
            join reader_settings on reader_settings.user_id = users.id
            cross join json_to_recordset(warnings::json) as warning (topic text)
          where warned_work = works.id and topic = any(chosen) and ${reviewCounts}
          group by topic
        ) named) end as topics
      from (select ${book} as book, (
        select avoid_topics from reader_settings where user_id = ${reader}::uuid and (warn_on_add or mark_in_search)
      ) as chosen) asked
      offset 0
    ) marked)`
}
