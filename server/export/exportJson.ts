/*
 * Assembles one large JSON document from pieces that the database has mostly serialized already.
 * Record expressions are built from the schema, either from whole tables or from hand-picked
 * fields, and the list queries select them as `record`. Expressions that need the reader, for
 * titles or visibility, are functions; the others are built once when the module loads. Many
 * contain correlated subqueries, so they work only in a query that has the tables they refer to.
 * At the end, the texts are loaded one after another and joined without being parsed.
 */
import { getTableColumns, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { PgTimestamp, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import type { Day, Id } from '@contract/records'
import { loadCurrentUser } from '../account/currentUser'
import { now } from '../clock'
import { queryJsonList, queryJson, rows, type Db } from '../db'
import {
  authorFollows, authors, badgeLevels, blocks, challenges, clubMembers, clubs, coverChoices, coverReports,
  customShelves, dayBooks, dayRules, dismissals, feedback, friendRequests, friendships, groupReads, homeBooks,
  importJobs, messages, notices, pollOptions, quickRatings, readerSettings, readingLog, readMembers, recommendations,
  reviews, sessions, shareLinks, shelfBooks, shelfPlaces, top5Years, userBooks, users, works, yearGoals,
} from '../db/schema'
import { requireFound } from '../http/errors'
import { maxTop5Books } from '../recaps/top5'
import { titleForViewer, titleJoins } from '../records/bookRecords'
import { instant, jsonObject } from '../records/jsonObject'
import { loadSettingsPage } from '../settings/preferences'
import { isFindableByContacts } from '../social/people/findPeople'
import { seesPerson } from '../visibility'
import { loadStampRows } from './stamps'

/** Returns all columns of a table by their names in the schema, so that the export includes new ones automatically. */
function allColumns(table: PgTable, extraFields: Record<string, SQLWrapper> = {}): SQL {
  // Only the field named `userId` is dropped. Other ids, such as a book's own `id`, stay in the
  // record.
  const { userId: _, ...columns } = getTableColumns(table)
  const fields: Record<string, SQLWrapper> = {}
  for (const [name, column] of Object.entries(columns)) {
    // Timestamps go through `instant`, as they do in the hand-picked records, while other columns,
    // such as days, are passed on unchanged.
    fields[name] = column instanceof PgTimestamp ? instant(column) : column
  }
  // The extra fields are spread last, so one with the same name as a column replaces it.
  return jsonObject<Record<string, unknown>>({ ...fields, ...extraFields })
}

// Pass columns of the schema, which include their table: a bare `work_id` could belong to a table in the subquery.
const titleOf = (reader: Id, workId: PgColumn) => sql`(
  select ${titleForViewer} from works ${titleJoins(reader)} where works.id = ${workId})`
/**
 * Reads the title from the reader's own book record, so it needs no viewer, unlike `titleOf`. The
 * result is null if the id is null.
 */
const titleOfBook = (bookId: PgColumn) => sql`(select title from user_books where user_books.id = ${bookId})`

/**
 * For records with hand-picked fields. A new column in the schema doesn't appear in them by
 * itself, and timestamps must be wrapped in `instant` by hand.
 */
const jsonFields = (values: Record<string, SQLWrapper>) => jsonObject<Record<string, unknown>>(values)

/**
 * Needs `works` joined in the outer query. `review` is a scalar subquery: it is null for a book
 * without a review, and Postgres would raise an error if a book had more than one.
 */
const book = allColumns(userBooks, {
  authors: works.authorRefs,
  isbn: works.isbn,
  shelves: sql`array(
    select name from shelf_books join custom_shelves on custom_shelves.id = shelf_id
    where user_book_id = user_books.id order by name)`,
  review: sql`(select ${allColumns(reviews)} from reviews where user_book_id = user_books.id)`,
})

/**
 * Null for a book without a finish date, so a comparison with it never holds and the book is left
 * out.
 */
const finishYear = sql`extract(year from user_books.finished_on)`

/**
 * A pick counts only while its book's finish date lies in the year of the list. If the date of a
 * book on the 2024 list is changed to 2025, the title disappears from that list. The filter runs
 * before the limit, so such a book doesn't use up one of the places.
 */
const top5 = jsonFields({
  year: top5Years.year,
  books: sql`array(
    select user_books.title from top5_books join user_books on user_books.id = user_book_id
    where top5_books.user_id = top5_years.user_id and top5_books.year = top5_years.year
      and top5_years.year = ${finishYear}
    order by place limit ${maxTop5Books})`,
})

/** A challenge with the books that the reader picked. A winter card spans two years, so it accepts any finish date. */
const challenge = allColumns(challenges, {
  chosen: sql`(
    select coalesce(json_object_agg(slot, user_books.title), '{}')
    from challenge_picks join user_books on user_books.id = user_book_id
    where challenge_id = challenges.id and status = 'read' and (challenges.year = ${finishYear} or season = 'winter'))`,
})

/**
 * Expects `users` to be joined as the friend, not as the reader.
 */
const friend = jsonFields({
  username: users.username, displayName: users.displayName, since: instant(friendships.since),
})

/**
 * The columns describe the group read itself, while the extra fields come from the joined
 * `read_members` row, which is the reader's own membership.
 */
const groupRead = (reader: Id) => allColumns(groupReads, {
  title: titleOf(reader, groupReads.workId),
  status: readMembers.status,
  joinedAt: instant(readMembers.joinedAt),
  leftAt: instant(readMembers.leftAt),
  finishedOn: readMembers.finishedOn,
})

/**
 * Combines the club with the reader's own membership in the same way as `groupRead`.
 */
const club = allColumns(clubs, {
  status: clubMembers.status,
  role: clubMembers.role,
  joinedAt: instant(clubMembers.joinedAt),
})

/**
 * Goes from the message to its group read and from there to the work's title. A message without a
 * `read_id` gets a null title.
 */
const message = (reader: Id) => allColumns(messages, {
  title: sql`(select ${titleOf(reader, groupReads.workId)} from group_reads where id = messages.read_id)`,
})

/**
 * Null once the account has an `erasure_at`. The record that mentions the person stays in the
 * export, but without the name.
 */
const usernameOf = (person: PgColumn) => sql`(select username from users where id = ${person} and erasure_at is null)`

/**
 * The list holds both sent and received recommendations; `from` and `to` show the direction.
 */
const recommendation = (reader: Id) => allColumns(recommendations, {
  title: titleOf(reader, recommendations.workId),
  from: usernameOf(recommendations.fromId),
  to: usernameOf(recommendations.toId),
})

/**
 * Titles follow the order of the shelf, and an empty shelf gives an empty array.
 */
const customShelf = allColumns(customShelves, {
  books: sql`array(
    select ${titleOfBook(shelfBooks.userBookId)} from shelf_books where shelf_id = custom_shelves.id order by place)`,
})

/** A book's slot on a shelf that was arranged by hand. Built-in shelves are named by their key. */
const shelfSlot = jsonFields({
  shelf: sql`coalesce((select name from custom_shelves where id::text = shelf_places.tab), shelf_places.tab)`,
  slot: shelfPlaces.place,
  title: titleOfBook(shelfPlaces.userBookId),
})

/**
 * Refers to `poll_votes` in plain SQL, so it works only in a query on that table. The club is
 * found through the poll, the title through the chosen option.
 */
const vote = (reader: Id) => jsonFields({
  club: sql`(select name from polls join clubs on clubs.id = club_id where polls.id = poll_votes.poll_id)`,
  title: sql`(select ${titleOf(reader, pollOptions.workId)} from poll_options where id = poll_votes.option_id)`,
})

/** The largest size of a photo that the reader has taken, as base64. */
const photo = (pictureId: PgColumn) => sql`(
  select translate(encode(data, 'base64'), E'\\n', '') from picture_sizes
  where picture_id = ${pictureId} order by width desc limit 1)`

/**
 * `photo` is null if the choice has no `photoId`, since the subquery then finds no row.
 */
const coverChoice = (reader: Id) => jsonFields({
  title: titleOf(reader, coverChoices.workId), choice: coverChoices.choice, photo: photo(coverChoices.photoId),
})

const coverReport = (reader: Id) => jsonFields({
  title: titleOf(reader, coverReports.workId),
  reason: coverReports.reason,
  note: coverReports.note,
  createdAt: instant(coverReports.createdAt),
})

/** Private data of the account that the profile doesn't contain. */
const account = jsonFields({
  photo: photo(users.avatarId),
  timeZone: users.timeZone,
  deviceLocale: users.deviceLocale,
  emailChangedAt: instant(users.emailChangedAt),
  passwordChangedAt: instant(users.passwordChangedAt),
  publicLinkCreatedAt: sql`(select ${instant(shareLinks.createdAt)} from share_links where user_id = users.id)`,
})

/**
 * `sessions` is the table of signed-in devices here. The list called `sessions` in the export
 * comes from `reading_log` instead. Only these three columns are exported; the rest of the row
 * stays out.
 */
const device = jsonFields({
  name: sessions.label, signedInAt: instant(sessions.createdAt), lastSeenAt: instant(sessions.lastSeenAt),
})

/**
 * Covers requests in both directions, like `recommendation`.
 */
const friendRequest = jsonFields({
  from: usernameOf(friendRequests.fromId),
  to: usernameOf(friendRequests.toId),
  createdAt: instant(friendRequests.createdAt),
})

/**
 * Holds the imported rows in the order of their `place`. The column name is quoted because `row`
 * is also an SQL keyword.
 */
const importedFile = jsonFields({
  source: importJobs.source,
  createdAt: instant(importJobs.createdAt),
  rows: sql`array(select "row" from import_rows where job_id = import_jobs.id order by place)`,
})

/**
 * What the reader sent is always included, even if the recipient is no longer visible to them.
 * What they received is included only while they may see the sender. The outer parentheses keep
 * the `or` together if a caller adds further conditions.
 */
const isSentOrVisible = (reader: Id, from: PgColumn, to: PgColumn) => sql`(
  ${from} = ${reader} or (${to} = ${reader} and ${seesPerson(reader, from)}))`

/** Queries for the lists in the file. Each selects only the reader's own records. */
const queriesOfLists = (reader: Id): Record<string, SQL> => ({
  goals: sql`select ${allColumns(yearGoals)} as record from year_goals where user_id = ${reader} order by year`,
  stampRules: sql`select ${allColumns(dayRules)} as record from day_rules where user_id = ${reader} order by day`,
  library: sql`
    select ${book} as record from user_books join works on works.id = work_id
    where user_id = ${reader} order by user_books.created_at, user_books.id`,
  sessions: sql`
    select ${allColumns(readingLog, { title: titleOfBook(readingLog.userBookId) })} as record
    from reading_log where user_id = ${reader} order by at, id`,
  top5: sql`select ${top5} as record from top5_years where user_id = ${reader} order by year`,
  challenges: sql`select ${challenge} as record from challenges where user_id = ${reader} order by created_at, id`,
  badges: sql`select ${allColumns(badgeLevels)} as record from badge_levels where user_id = ${reader} order by earned_at, key`,
  friends: sql`
    select ${friend} as record from friendships join users on users.id = friend_id
    where user_id = ${reader} and ${seesPerson(reader, friendships.friendId)} order by since, friend_id`,
  groupReads: sql`
    select ${groupRead(reader)} as record from read_members join group_reads on group_reads.id = read_id
    where user_id = ${reader} order by invited_at, read_id`,
  clubs: sql`
    select ${club} as record from club_members join clubs on clubs.id = club_id
    where user_id = ${reader} order by invited_at, club_id`,
  messages: sql`select ${message(reader)} as record from messages where author_id = ${reader} order by number`,
  recommendations: sql`
    select ${recommendation(reader)} as record from recommendations
    where ${isSentOrVisible(reader, recommendations.fromId, recommendations.toId)} order by created_at, id`,
  follows: sql`
    select ${jsonFields({ author: authors.name, notify: authorFollows.notify })} as record
    from author_follows join authors on authors.id = author_id where user_id = ${reader} order by name`,
  ownShelves: sql`select ${customShelf} as record from custom_shelves where user_id = ${reader} order by created_at, id`,
  shelfOrder: sql`select ${shelfSlot} as record from shelf_places where user_id = ${reader} order by tab, place`,
  quickRatings: sql`
    select ${allColumns(quickRatings, { title: titleOf(reader, quickRatings.workId) })} as record
    from quick_ratings where user_id = ${reader} order by created_at, work_id`,
  dismissedTips: sql`
    select ${allColumns(dismissals, { title: titleOf(reader, dismissals.workId) })} as record
    from dismissals where user_id = ${reader} order by created_at, work_id`,
  blocks: sql`
    select ${jsonFields({ username: usernameOf(blocks.blockedId), since: instant(blocks.createdAt) })} as record
    from blocks where user_id = ${reader} order by created_at, blocked_id`,
  votes: sql`select ${vote(reader)} as record from poll_votes where user_id = ${reader} order by poll_id`,
  coverChoices: sql`select ${coverChoice(reader)} as record from cover_choices where user_id = ${reader} order by work_id`,
  stampBooks: sql`
    select ${jsonFields({ day: dayBooks.day, title: titleOfBook(dayBooks.userBookId) })} as record
    from day_books where user_id = ${reader} order by day`,
  homeBooks: sql`
    select ${jsonFields({ title: titleOfBook(homeBooks.userBookId) })} as record
    from home_books where user_id = ${reader} order by place`,
  devices: sql`select ${device} as record from sessions where user_id = ${reader} order by last_seen_at desc, id`,
  friendRequests: sql`
    select ${friendRequest} as record from friend_requests
    where ${isSentOrVisible(reader, friendRequests.fromId, friendRequests.toId)}
    order by created_at, from_id, to_id`,
  contacts: sql`
    select ${jsonFields({ username: users.username })} as record from contact_matches join users on users.id = contact_id
    where user_id = ${reader} and ${isFindableByContacts(reader)} order by username`,
  sentNotifications: sql`
    select ${jsonFields({ kind: notices.kind, sentAt: instant(notices.sentAt) })} as record
    from notices where user_id = ${reader} order by sent_at, id`,
  coverReports: sql`
    select ${coverReport(reader)} as record from cover_reports where user_id = ${reader} order by created_at, id`,
  imports: sql`select ${importedFile} as record from import_jobs where user_id = ${reader} order by created_at, id`,
})

/** Loads the feedback one by one, since the database would run out of memory with all screenshots at once. */
async function exportFeedback(db: Db, reader: Id): Promise<string> {
  // Fetches only the ids, so that this first query doesn't touch the large columns.
  const reports = await rows<{ id: Id }>(db, sql`select id from feedback where user_id = ${reader} order by created_at, id`)
  const jsonReports: string[] = []
  for (const { id } of reports) {
    const report = await queryJson(db, sql`select ${allColumns(feedback)} from feedback where id = ${id}`)
    jsonReports.push(requireFound(report).text)
  }
  // `join()` separates with commas by default. The parts are JSON already, so no reports give
  // `[]`, a valid empty list.
  return `[${jsonReports.join()}]`
}

/** Returns all data that Ruvo stores about a reader, as JSON. */
export async function exportJson(db: Db, reader: Id, today: Day): Promise<string> {
  // For queries that return a single JSON object rather than a list of records.
  const loadJson = async (query: SQL) => requireFound(await queryJson(db, query)).text
  // The values are JSON text, not plain values, so anything made in TypeScript must go through
  // `JSON.stringify` first. The order of the keys is the order in the file.
  const jsonByField: Record<string, string> = {
    exportedAt: JSON.stringify(now()),
    profile: (await loadCurrentUser(db, reader)).text,
    account: await loadJson(sql`select ${account} from users where id = ${reader}`),
    settings: await loadJson(sql`select ${allColumns(readerSettings)} from reader_settings where user_id = ${reader}`),
    notifications: (await loadSettingsPage(db, reader, 'notifications')).text,
    privacy: (await loadSettingsPage(db, reader, 'privacy')).text,
    warnings: (await loadSettingsPage(db, reader, 'warnings')).text,
    stamps: JSON.stringify(await loadStampRows(db, reader, today)),
    feedback: await exportFeedback(db, reader),
  }
  // Runs the list queries one at a time and adds them after the fields above. A list with the name
  // of an existing field would overwrite it, so the names must differ.
  for (const [field, query] of Object.entries(queriesOfLists(reader))) {
    jsonByField[field] = (await queryJsonList(db, query)).text
  }
  // Field names are inserted without escaping, so they must stay plain identifiers. An empty list
  // becomes `"goals": []`.
  const lines = Object.entries(jsonByField).map(([field, json]) => `"${field}": ${json}`)
  // Puts each field on a line of its own.
  return `{\n${lines.join(',\n')}\n}\n`
}
