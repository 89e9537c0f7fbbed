/*
 * Gathers what the home screen shows: books in progress, the week from Monday to Sunday, the
 * year's count and goal, and badges and news of friends. It also stores which books the reader
 * wants to see there. The order by last reading serves both the list of open books and the
 * automatic pick. A new choice replaces the old one as a whole, within a transaction.
 */
import { eq, sql } from 'drizzle-orm'
import { addDays, mondayOf } from '@contract/days'
import type { Day, FriendLine, HomeBooks, HomeData, Id, UserBook } from '@contract/records'
import { earnedBadge, mayBeShownToFriends } from '../badges/definitions'
import { ago, dayMs } from '../clock'
import { queryJsonList, rows, type Db } from '../db'
import { badgeLevels, homeBooks, userBooks } from '../db/schema'
import { countFinished, limitToYear } from '../figures'
import { loadBookGoal } from '../goals/plan'
import { ApiError } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { userBooksWithJoins, titleForViewer, titleJoins, userBookRecord } from '../records/bookRecords'
import { instant } from '../records/jsonObject'
import { personRecord } from '../records/personRecord'
import { loadCalendar } from '../streak'
import { isFriend, seesBook, seesProgress } from '../visibility'

/**
 * The id comes last to settle ties, so books with equal times don't swap places between requests.
 */
const lastReadFirst = sql`user_books.last_read_at desc nulls last, user_books.started_on desc nulls last,
  user_books.created_at desc, user_books.id`

export async function loadHome(db: Db, reader: Id, today: Day): Promise<HomeData> {
  const monday = mondayOf(today)
  const sunday = addDays(monday, 6)
  const year = Number(today.slice(0, 4))
  const calendar = await loadCalendar(db, reader, monday, sunday)
  const booksInProgress = await queryJsonList<UserBook>(db, sql`
    select ${userBookRecord()} as record from ${userBooksWithJoins(reader)}
    where user_books.user_id = ${reader} and user_books.status = 'reading' order by ${lastReadFirst}`)
  return {
    reading: booksInProgress.parse(),
    today: calendar.status(today),
    week: calendar.dayStamps(monday, sunday, today),
    booksReadThisYear: await countFinished(db, { reader }, limitToYear({}, year)),
    booksGoal: await loadBookGoal(db, reader, year),
    badges: { ...await loadBadgeSummary(db, reader), friends: await loadFriendNews(db, reader) },
  }
}

async function loadBadgeSummary(db: Db, reader: Id): Promise<Omit<HomeData['badges'], 'friends'>> {
  // All levels are loaded, not just new ones, because the latest badge is shown even if the reader
  // has already seen it.
  const levels = await rows<{ key: string, fromImport: boolean, isNew: boolean }>(db, sql`
    select key, from_import as "fromImport", announced_at is null and seen_at is null as "isNew"
    from badge_levels where badge_levels.user_id = ${reader} order by earned_at desc, key`)
  // `every` is true for an empty list, so `fromImport` also checks the length: without new badges
  // it is false.
  const newLevels = levels.filter(level => level.isNew)
  const latest = levels[0]
  return {
    new: newLevels.map(level => earnedBadge(level.key)),
    fromImport: newLevels.length > 0 && newLevels.every(level => level.fromImport),
    latest: latest ? earnedBadge(latest.key) : null,
  }
}

/** The latest badges and finished books of friends, from the last two weeks, if friends may see them. */
async function loadFriendNews(db: Db, reader: Id): Promise<FriendLine[]> {
  const twoWeeksAgo = ago(14 * dayMs).toISOString()
  const newestFirst = sql`at desc, person, badge, work`
  // Both halves must select the same five columns in the same order for `union all`. The second is
  // in parentheses because it has its own `order by`. The limit applies to badges and books
  // together.
  const latestNews = sql`
    ${badgesOfFriends(reader, twoWeeksAgo)} union all (${booksFinishedByFriends(reader, twoWeeksAgo.slice(0, 10))})
    order by ${newestFirst} limit 5`
  // The order is repeated because joins needn't keep that of the subquery. Works need a left join,
  // since badge lines have none and would otherwise disappear.
  const lines = await rows<Omit<FriendLine, 'badge'> & { badge: string | null }>(db, sql`
    select ${personRecord} as user, badge, ${titleForViewer} as title, "finishedOn",
      case when badge is not null then ${instant(sql`at`)} end as "earnedAt"
    from (${latestNews}) news join users on users.id = person left join works on works.id = work ${titleJoins(reader)}
    order by ${newestFirst}`)
  return lines.map(line => ({ ...line, badge: line.badge === null ? null : earnedBadge(line.badge) }))
}

const badgesOfFriends = (reader: Id, since: string) => sql`
  select badge_levels.user_id as person, earned_at as at, key as badge, null as work, null as "finishedOn"
  from badge_levels join reader_settings on reader_settings.user_id = badge_levels.user_id
  where earned_at > ${since} and not from_import
    and ${isFriend(reader, badgeLevels.userId)} and ${seesProgress(reader)} and ${mayBeShownToFriends()}`

/**
 * `distinct on` keeps the first row for each reader and work, so the order must begin with these
 * two columns and continue with the latest finish. Of readings finished on 9 and 10 March, the one
 * from 10 March remains. The finish day is cast to a timestamp to sort among the times of badges.
 */
const booksFinishedByFriends = (reader: Id, since: Day) => sql`
  select distinct on (user_books.user_id, work_id)
    user_books.user_id as person, user_books.finished_on::timestamptz as at, null as badge, work_id as work,
    user_books.finished_on::text as "finishedOn"
  from user_books join reader_settings on reader_settings.user_id = user_books.user_id
  where user_books.status = 'read' and user_books.finished_on > ${since}
    and ${isFriend(reader, userBooks.userId)} and ${seesProgress(reader)} and ${seesBook(reader)}
  order by user_books.user_id, work_id, user_books.finished_on desc`

export async function loadHomeBooks(db: Db, reader: Id): Promise<HomeBooks> {
  const booksInProgress = await rows<{ id: Id, place: number | null }>(db, sql`
    select user_books.id, home_books.place from user_books
      left join home_books on home_books.user_book_id = user_books.id
    where user_books.user_id = ${reader} and user_books.status = 'reading' order by ${lastReadFirst}`)
  // The first place is 0, so the filter compares with null instead of testing for a truthy value.
  // A chosen book that is no longer being read is missing from the query and thus from the result.
  const chosenBooks = booksInProgress.filter(book => book.place !== null)
    .sort((a, b) => Number(a.place) - Number(b.place))
  return { automatic: booksInProgress[0]?.id ?? null, chosen: chosenBooks.map(book => book.id) }
}

export function chooseHomeBooks(db: Db, reader: Id, chosenIds: Id[]): Promise<HomeBooks> {
  return libraryTransaction(db, reader, async tx => {
    const booksInProgress = await tx.select({ id: userBooks.id }).from(userBooks)
      .where(sql`user_books.user_id = ${reader} and user_books.status = 'reading'`)
    const isInProgress = (id: Id) => booksInProgress.some(book => book.id === id)
    // The check comes before the delete, so a refused choice changes nothing. It also refuses
    // books of other readers, since the query returns only this reader's.
    if (!chosenIds.every(isInProgress)) throw new ApiError('invalid_body', 'chosen')
    await tx.delete(homeBooks).where(eq(homeBooks.userId, reader))
    // Drizzle throws an error on an insert without rows. An empty choice therefore stops after the
    // delete, which leaves the automatic pick.
    if (chosenIds.length) {
      await tx.insert(homeBooks).values(chosenIds.map((userBookId, place) => ({ userId: reader, place, userBookId })))
    }
    return loadHomeBooks(tx, reader)
  })
}
