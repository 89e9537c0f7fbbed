/*
 * Builds the profile page of one person as another reader may see it, and the public data for a
 * picture of finished books. For a profile, one query first loads the basic facts together with
 * flags for what the reader may see. The flags then decide which of the further queries run, and a
 * part that is withheld becomes null. Reads that both people take part in are loaded once and used
 * twice: for the books finished together, and to link current books to a running read.
 */
import { sql } from 'drizzle-orm'
import type { Book, Day, Id, PersonProfile, ProfileShareData } from '@contract/records'
import { todayIn } from '../../clock'
import { firstRow, queryJsonList, queryJson, type Db, type JsonText } from '../../db'
import { friendships, userBooks, users } from '../../db/schema'
import { countFinished, limitToYear } from '../../figures'
import { requireFound } from '../../http/errors'
import { bookRecord, knownPercent, viewerJoins } from '../../records/bookRecords'
import { instant, jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { loadReadingDays } from '../../streak'
import { seesPerson, seesBook, seesProgress, seesShelf, shownToEverybody } from '../../visibility'
import { isFinishedByAll, findMember, type SharedRead } from '../reads/sharedReads'
import { booksFinishedTogether, loadReadsOfBoth } from '../reads/together'
import { latestActivityFirst, relationTo } from './friends'

/**
 * The flags and the time zone steer the loading and are split off before the rest is returned, so
 * they don't reach the reader.
 */
type ProfileFacts = Pick<PersonProfile, 'person' | 'relation' | 'friendsSince' | 'bio' | 'instagram' | 'goodreads'>
  & { timeZone: string, showsRead: boolean, showsReading: boolean, showsProgress: boolean }

/** Loads a person's profile, limited to what the reader may see. */
export async function loadPersonProfile(db: Db, reader: Id, username: string, today: Day): Promise<PersonProfile> {
  const { timeZone, showsRead, showsReading, showsProgress, ...facts } = await loadProfileFacts(db, reader, username)
  const personId = facts.person.id
  const isOwnProfile = personId === reader
  // Taken from the viewer's date even on someone else's profile: "2025-03-05" gives 2025.
  const year = Number(today.slice(0, 4))
  // Use the person's own date, since a streak could look broken if the viewer's time zone is a day ahead.
  const personToday = isOwnProfile ? today : todayIn(timeZone)
  // Nobody shares a read with themselves, so on the reader's own profile the list of books
  // finished together is empty and its count 0.
  const commonReads = isOwnProfile ? [] : await loadReadsOfBoth(db, reader, personId)
  const booksTogether = booksFinishedTogether(commonReads, reader, personId)
  // `reader` is the person whose books are counted, and `viewer` is the one looking. Swapping them
  // would count the wrong library.
  const finishedScope = { reader: personId, viewer: reader }
  return {
    ...facts,
    year,
    booksThisYear: showsRead ? await countFinished(db, finishedScope, limitToYear({}, year)) : null,
    streak: showsProgress ? (await loadReadingDays(db, personId)).streak(personToday) : null,
    reading: showsReading ? await loadCurrentBooks(db, reader, personId, showsProgress, commonReads) : null,
    togetherCount: booksTogether.length,
    together: booksTogether.map(({ book }) => book),
  }
}

async function loadProfileFacts(db: Db, reader: Id, username: string): Promise<ProfileFacts> {
  // A friendship has a row for each side, so looking up the reader's own row is enough. Without
  // one the value is null.
  const friendsSince = sql`(
    select ${instant(friendships.since)} from friendships
    where friendships.user_id = ${reader} and friendships.friend_id = users.id)`
  // An unknown username and a person the reader can't see both give no row, so the two cases can't
  // be told apart from the error.
  return requireFound(await firstRow<ProfileFacts>(db, sql`
    select ${personRecord} as person, ${relationTo(reader, users.id)} as relation, ${friendsSince} as "friendsSince",
      bio, instagram, goodreads, time_zone as "timeZone",
      ${seesShelf(reader, 'read')} as "showsRead", ${seesShelf(reader, 'reading')} as "showsReading",
      ${seesProgress(reader)} as "showsProgress"
    from users join reader_settings on reader_settings.user_id = users.id
    where users.username = ${username.toLowerCase()} and ${seesPerson(reader, users.id)}`))
}

async function loadCurrentBooks(db: Db, reader: Id, person: Id, showsProgress: boolean, commonReads: SharedRead[]) {
  const books = await queryJsonList<{ book: Book, percent: number | null }>(db, sql`
    select json_build_object('book', ${bookRecord}, 'percent', ${knownPercent(sql`user_books`)}) as record
    from user_books join works on works.id = user_books.work_id ${viewerJoins(reader)}
    where user_books.user_id = ${person} and user_books.status = 'reading' and ${seesBook(reader)}
    order by ${latestActivityFirst}`)
  // The books come from the database as JSON text and the reads as objects, so the two are joined
  // here in memory by book id. A book without a running read keeps null for the read and the
  // chapter.
  const runningReads = commonReads.filter(sharedRead => isRunningForBoth(sharedRead, reader, person))
  return books.parse().map(({ book, percent }) => {
    const sharedRead = runningReads.find(runningRead => runningRead.book.id === book.id)
    const member = sharedRead && findMember(sharedRead, person)
    return {
      book,
      groupReadId: sharedRead?.id ?? null,
      groupKind: sharedRead?.kind ?? null,
      chapter: member?.chapter ?? null,
      percent: showsProgress ? percent : null,
    }
  })
}

/**
 * An invitation that one of them hasn't accepted doesn't count, nor does a read that one of them
 * isn't part of. A buddy read also stops counting once `isFinishedByAll` holds, even if it hasn't
 * been ended, while other kinds run until they are ended.
 */
function isRunningForBoth(sharedRead: SharedRead, reader: Id, person: Id): boolean {
  const haveBothJoined = [reader, person].every(id => findMember(sharedRead, id)?.status === 'joined')
  const isFinishedBuddyRead = sharedRead.kind === 'buddy' && isFinishedByAll(sharedRead)
  return haveBothJoined && !sharedRead.ended && !isFinishedBuddyRead
}

const maxCovers = 4

/** Loads public data about the reader's finished books, for a picture to share. */
export async function loadProfileShare(db: Db, reader: Id): Promise<JsonText<ProfileShareData>> {
  // Visibility is tested for everybody and not for the reader, although the books are their own,
  // because the picture may be shown to anyone.
  const isShown = sql`user_books.user_id = ${reader} and user_books.status = 'read'
    and ${shownToEverybody(userBooks.level)}`
  // Rereads would repeat the cover, so show only the latest reading.
  const isLatestReading = sql`not exists (
    select from user_books later where later.user_id = ${reader} and later.work_id = user_books.work_id
      and later.status = 'read' and later.reread_index > user_books.reread_index)`
  // The limit applies to the sorted rows, so the covers are the most recently finished books.
  // Books without a finish date come last, and the id settles ties.
  const latestBooks = sql`
    select ${bookRecord} as book, user_books.finished_on, user_books.id
    from user_books join works on works.id = user_books.work_id ${viewerJoins(reader)}
    where ${isShown} and ${isLatestReading}
    order by user_books.finished_on desc nulls last, user_books.id limit ${maxCovers}`
  // The books and pages include rereads, but the covers don't: a book read twice adds 2 to the
  // books and one cover. The order is repeated inside `json_agg`, since the order of a subquery
  // alone is no guarantee for the aggregate. Without rows, `sum` and `json_agg` give null, hence
  // the fallbacks.
  return requireFound(await queryJson<ProfileShareData>(db, sql`select ${jsonObject<ProfileShareData>({
    books: sql`(select count(*) from user_books where ${isShown})`,
    pages: sql`(select coalesce(sum(user_books.total_pages), 0) from user_books where ${isShown})`,
    covers: sql`(
      select coalesce(json_agg(book order by finished_on desc nulls last, id), '[]') from (${latestBooks}) latest)`,
  })}`))
}
