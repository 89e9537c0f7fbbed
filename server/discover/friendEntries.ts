/*
 * Collects what friends did with the given works in one query over shelves and recommendations,
 * then groups the sorted rows by work.
 */
import { sql } from 'drizzle-orm'
import type { FriendEntry, Id } from '@contract/records'
import { list, rows, type Db } from '../db'
import { personOf } from '../records/people'
import { isFriend, knows, seesBook, seesProgress } from '../visibility'

/** What friends have to do with some works: one entry a friend, the most telling, and the most telling friend first. */
export async function friendEntries(db: Db, reader: Id, workIds: readonly Id[]): Promise<Map<Id, FriendEntry[]>> {
  // The number in place is both the rank and the position in the array of kinds, which PostgreSQL
  // counts from 1, so both must change together. For each work and friend, distinct on keeps the
  // row with the lowest place: a friend who finished a book unrated (3) and recommended it (4)
  // appears as 'read'.
  const entries = await rows<FriendEntry & { workId: Id }>(db, sql`
    select work_id as "workId", ${personOf(sql`friend`)} as user, (array['reading', 'rated', 'read', 'recommended', 'wants'])[place] as kind,
      page, rating
    from (
      select distinct on (work_id, friend) * from (
        select user_books.work_id, user_books.user_id as friend, updated_at as at,
          case when status = 'reading' then 1 when rating is not null then 2 when status = 'read' then 3 else 5 end as place,
          case when status = 'reading' and progress_page > 0 and ${seesProgress(reader)} then progress_page end as page,
          case when status <> 'reading' then rating end as rating
        from user_books join reader_settings on reader_settings.user_id = user_books.user_id
        where work_id = any(${list(workIds, 'uuid')}) and newest and ${isFriend(reader, sql`user_books.user_id`)}
          and ${seesBook(reader)} and (status in ('reading', 'read', 'tbr') or rating is not null)
        union all
        select work_id, from_id, created_at, 4, null, null from recommendations
        where to_id = ${reader} and work_id = any(${list(workIds, 'uuid')}) and ${isFriend(reader, sql`from_id`)}
          and ${knows(reader, sql`from_id`)}
      ) each
      order by work_id, friend, place
    ) telling
    order by place, at desc, friend`)
  const byWork = new Map<Id, FriendEntry[]>()
  // Rows arrive sorted by place, then latest first, and appending keeps that order within each
  // work. Works without entries get no key.
  for (const { workId, ...entry } of entries) byWork.set(workId, [...byWork.get(workId) ?? [], entry])
  return byWork
}
