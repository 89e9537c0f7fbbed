/*
 * Answers two kinds of search for other people: by a typed name, and by hashes of contacts' email
 * addresses. It also builds the page with incoming friend requests and matched contacts. Every
 * query about other people filters on `seesPerson`, and the database assembles the JSON for the
 * lists. `matchContacts` writes the pairs to `contact_matches` that `loadFindFriendsPage` reads
 * later. Both apply `isFindableByContacts`, so a stored match drops off the page as soon as the
 * person stops being discoverable.
 */
import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { FindFriends, Id, PersonMatch } from '@contract/records'
import { firstRow, queryJsonList, queryJson, sqlArray, type Db, type JsonText } from '../../db'
import { users } from '../../db/schema'
import { requireFound } from '../../http/errors'
import { jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { seesPerson, seesBook } from '../../visibility'
import { currentBook, relationTo } from './friends'

const maxResults = 20

/** Matches in usernames come before those in display names. In both, names that begin with the query come first. */
export function findPeople(db: Db, reader: Id, query: string): Promise<JsonText<PersonMatch[]>> {
  const searchText = query.toLowerCase().replace(/^@(?=.)/, '')
  // `strpos` counts from 1, returns 0 for no match and has no wildcards, so "_" and "%" are
  // matched literally, unlike with `like`.
  const positionIn = (name: SQL) => sql`strpos(${name}, ${searchText})`
  const username = sql`users.username`
  const displayName = sql`lower(users.display_name)`
  // For "an", the username "an" ranks 0, "anna" 1 and "joan" 2, while "zed" with the display name
  // "Zed Anders" ranks 4.
  const rank = sql`case
    when ${username} = ${searchText} then 0
    when ${positionIn(username)} = 1 then 1
    when ${positionIn(username)} > 1 then 2
    when ${positionIn(displayName)} = 1 then 3
    else 4 end`
  return queryJsonList<PersonMatch>(db, sql`
    select ${jsonObject<PersonMatch>({ person: personRecord, relation: relationTo(reader, users.id) })} as record
    from users
    where (${positionIn(username)} > 0 or ${positionIn(displayName)} > 0) and ${seesPerson(reader, users.id)}
    order by ${rank}, ${username}
    limit ${maxResults}`)
}

/** Whether people who know a reader's email address may find them, for a query with `users`. */
export const isFindableByContacts = (reader: Id) => sql`users.id <> ${reader} and ${seesPerson(reader, users.id)}
  and users.id in (select user_id from reader_settings where discoverable_by_contacts)`

export async function loadFindFriendsPage(db: Db, reader: Id): Promise<JsonText<FindFriends>> {
  // Rereads are separate rows of the same work, hence `distinct`. `seesBook` keeps hidden books of
  // the person out of the count.
  const countCommonBooks = (person: SQLWrapper) => sql`(
    select count(distinct user_books.work_id)::int from user_books
    where user_books.user_id = ${person} and ${seesBook(reader)}
      and user_books.work_id in (select work_id from user_books where user_id = ${reader}))`
  const requests = sql`(
    select coalesce(json_agg(${jsonObject<FindFriends['requests'][number]>({ person: personRecord })}
      order by friend_requests.created_at desc, users.id), '[]')
    from friend_requests join users on users.id = from_id
    where to_id = ${reader} and ${seesPerson(reader, users.id)})`
  const contacts = sql`(
    select coalesce(json_agg(${jsonObject<FindFriends['contacts'][number]>({
      person: personRecord,
      relation: relationTo(reader, users.id),
      reading: sql`${currentBook(reader, users.id)} ->> 'title'`,
      sharedBooks: countCommonBooks(users.id),
    })} order by lower(users.display_name), users.id), '[]')
    from contact_matches join users on users.id = contact_id
    where user_id = ${reader} and ${isFindableByContacts(reader)})`
  return requireFound(await queryJson<FindFriends>(db, sql`select ${jsonObject<FindFriends>({
    inviteUsername: sql`(select username from users where id = ${reader})`,
    requests,
    contacts,
  })}`))
}

/** Stores which contacts have an account. Hashes without a match are never stored. */
export async function matchContacts(db: Db, reader: Id, hashes: string[]): Promise<{ matched: number }> {
  // The count comes from `matches`, not from the inserted rows, so sending the same hashes again
  // reports the same number although the conflicts insert nothing. PostgreSQL runs the insert even
  // though the final select doesn't read `stored`.
  const row = await firstRow<{ matched: number }>(db, sql`
    with matches as (
      select id from users
      where ${isFindableByContacts(reader)}
        and encode(sha256(convert_to(users.email, 'UTF8')), 'hex') = any(${sqlArray(hashes, 'text')})
    ), stored as (
      insert into contact_matches (user_id, contact_id) select ${reader}, id from matches on conflict do nothing
    )
    select count(*)::int as matched from matches`)
  return { matched: row?.matched ?? 0 }
}
