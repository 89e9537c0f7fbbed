/*
 * Loads a reader's friends once and reuses that map for finding their recent works and for
 * describing what each friend did with given works. The later queries take their friend ids from
 * the map and don't check the friendship again, so it must come from loadFriends for the same
 * reader.
 */
import { sql, type SQL } from 'drizzle-orm'
import type { FriendEntry, Id, Person } from '@contract/records'
import { queryJsonList, sqlArray, rows, type Db } from '../db'
import { users } from '../db/schema'
import { jsonObject } from '../records/jsonObject'
import { personRecord } from '../records/personRecord'
import { isFriend, seesPerson, seesProgress, shownToFriends, visibleRating } from '../visibility'

interface Friend { user: Person, tellsProgress: boolean }

/** The friends of a reader, by id. */
export type Friends = ReadonlyMap<Id, Friend>

export async function loadFriends(db: Db, reader: Id): Promise<Friends> {
  // The inner join leaves out users without a settings row.
  const friends = await rows<Friend>(db, sql`
    select ${personRecord} as user, ${seesProgress(reader)} as "tellsProgress"
    from users join reader_settings on user_id = users.id
    where ${isFriend(reader, users.id)} and ${seesPerson(reader, users.id)}`)
  return new Map(friends.map(friend => [friend.user.id, friend]))
}

/** Whether a friend's reading is worth showing, and the friend's settings allow it. For a query with `user_books`. */
const isVisibleActivity = (reader: Id) => sql`(${shownToFriends(sql`level`)} and (status = 'read'
  or newest and (status in ('reading', 'tbr') or ${visibleRating(reader)} is not null)))`
/**
 * In PostgreSQL greatest skips nulls, so a book without a last reading date still has a time.
 */
const changedAt = sql`greatest(last_read_at, updated_at)`
/** The time of the last change to an earlier, finished reading. It is used if the reread itself isn't shown. */
const earlierFinishAt = sql`(
  select max(greatest(earlier.last_read_at, earlier.updated_at)) from user_books earlier
  where user_books.reread_index > 0 and earlier.user_id = user_books.user_id and earlier.work_id = user_books.work_id
    and earlier.status = 'read' and ${shownToFriends(sql`earlier.level`)})`

/** The more friends a reader has, the fewer books of each are needed to find the latest ones. */
const booksPerFriend = (friends: Friends) => Math.min(60, Math.max(15, Math.ceil(600 / friends.size)))

/** Selects the works that friends recently read, added or recommended (`work_id`), and the time (`at`). For `from`. */
export function recentFriendActivity(reader: Id, friends: Friends): SQL {
  const friendIds = sqlArray([...friends.keys()], 'uuid')
  // For a first reading that isn't shown, the fallback finds no row and gives null, which drops
  // the book below.
  const visibleActivityAt = sql`case when ${isVisibleActivity(reader)} then ${changedAt} else ${earlierFinishAt} end`
  // Books with nothing to show are removed before the limit, so they take no places. With 20
  // friends the limit is 600 / 20 = 30 books each; it stays at 60 for up to 10 friends and at 15
  // from 40 on.
  const lastChangedBooksOf = (friendId: SQL) => sql`
    select work_id, at from user_books cross join lateral (select ${visibleActivityAt} as at) activity
    where user_id = ${friendId} and newest and at is not null
    order by ${changedAt} desc, work_id limit ${booksPerFriend(friends)}`
  const recommendedBooks = sql`
    select work_id, created_at from recommendations where to_id = ${reader} and from_id = any(${friendIds})`
  // A work comes once for each friend and recommendation, so the surrounding query has to expect
  // duplicates. Without friends, unnest yields no rows.
  return sql`(
    select work_id, at from unnest(${friendIds}) as friend
      cross join lateral (${lastChangedBooksOf(sql`friend`)}) last_changed
    union all ${recommendedBooks})`
}

/**
 * The order decides which entry wins and how the number is read back in toEntry: 'reading' is 1,
 * 'wants' is 5.
 */
const kindsByPriority = ['reading', 'rated', 'read', 'recommended', 'wants'] as const
const priorityOf = (kind: FriendEntry['kind']) => sql.raw(String(kindsByPriority.indexOf(kind) + 1))

/**
 * Must match the order of json_build_array in loadFriendEntries, as the fields are told apart by
 * position alone.
 */
type EntryRow = [friend: Id, priority: number, page: number | null, rating: number | null]

/**
 * Gives one row for each visible reading, including earlier finished ones, and one for each
 * recommendation. Choosing among them is left to loadFriendEntries.
 */
function friendActivities(reader: Id, friends: Friends, workIds: readonly Id[]): SQL {
  const friendIds = sqlArray([...friends.keys()], 'uuid')
  const works = sqlArray(workIds, 'uuid')
  // The first match counts, so a rated book that is being read again is still 'reading'. What
  // isVisibleActivity lets through to the last branch is an unrated book on the pile.
  const priority = sql`case
    when status = 'reading' then ${priorityOf('reading')}
    when visible_rating is not null then ${priorityOf('rated')}
    when status = 'read' then ${priorityOf('read')}
    else ${priorityOf('wants')} end`
  // The page is capped at the length of the book: page 320 of 300 becomes 300. If the length is
  // null, least ignores it and the page stays as it is.
  return sql`
    select user_id as friend, work_id, ${changedAt} as at, reread_index, ${priority} as priority,
      case when status = 'reading' and progress_page > 0 then least(progress_page, page_count) end as page,
      case when status <> 'reading' then visible_rating end as rating
    from user_books cross join lateral (select ${visibleRating(reader)} as visible_rating) rated
    where user_id = any(${friendIds}) and work_id = any(${works}) and ${isVisibleActivity(reader)}
    union all
    select from_id as friend, work_id, created_at as at, 0 as reread_index, ${priorityOf('recommended')} as priority,
      null as page, null as rating
    from recommendations
    where to_id = ${reader} and from_id = any(${friendIds}) and work_id = any(${works})`
}

/** Loads the most important entry of each friend for each work, sorted by importance. */
export async function loadFriendEntries(db: Db, reader: Id, friends: Friends, workIds: readonly Id[]) {
  // Of two rated readings by one friend, the later reread wins, because the priority is equal and
  // the higher reread_index comes first.
  const mostImportant = sql`
    select distinct on (work_id, friend) * from (${friendActivities(reader, friends, workIds)}) activities
    order by work_id, friend, priority, reread_index desc`
  const entriesByWork = await queryJsonList<{ work: Id, entries: EntryRow[] }>(db, sql`
    select ${jsonObject({
      work: sql`work_id`,
      entries: sql`json_agg(json_build_array(friend, priority, page, rating) order by priority, at desc, friend)`,
    })} as record from (${mostImportant}) most_important group by work_id`)
  // Hides the page of a friend who doesn't share progress but keeps the entry. A row whose friend
  // or priority is unknown becomes an empty array, which flatMap removes.
  const toEntry = ([friendId, priority, page, rating]: EntryRow): FriendEntry[] => {
    const friend = friends.get(friendId)
    const kind = kindsByPriority[priority - 1]
    return friend && kind ? [{ user: friend.user, kind, page: friend.tellsProgress ? page : null, rating }] : []
  }
  // Only works with at least one row from the query have a key, so a lookup can give undefined.
  return new Map(entriesByWork.parse().map(({ work, entries }) => [work, entries.flatMap(toEntry)]))
}
