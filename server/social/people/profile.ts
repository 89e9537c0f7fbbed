/*
 * Puts together one person's page for a given reader and the figures and covers for a shareable
 * picture. `personProfile` gets identity, relation and three visibility flags from a single query,
 * then runs further queries only for the parts that the flags allow. `booksInHand` combines the
 * visible books in progress with the reads that both people have joined. `profileShare` works on
 * its own: one query returns its whole result as JSON.
 */
import { sql } from 'drizzle-orm'
import type { Book, Day, Id, PersonProfile, ProfileShareData, ReadingLine } from '@contract/records'
import { readingDays } from '../../days'
import { firstRow, jsonList, jsonOf, type Db, type JsonText } from '../../db'
import { friendships, readerSettings, userBooks, users, works } from '../../db/schema'
import { countFinished, duringYear } from '../../figures'
import { found } from '../../http/errors'
import { bookRecord, seenBy } from '../../records/books'
import { personRecord } from '../../records/people'
import { instant, record } from '../../records/record'
import { knows, seesBook, seesProgress, seesShelf } from '../../visibility'
import { isFinished, memberOf, type SharedRead } from '../reads/sharedReads'
import { finishedTogether, readsOfBoth } from '../reads/together'
import { latestFirst, relationTo } from './friends'

/**
 * The three flags are answers from the visibility rules for this reader, and they are used only to
 * choose what to load.
 */
type Facts = Pick<PersonProfile, 'person' | 'relation' | 'friendsSince' | 'bio' | 'instagram' | 'goodreads'>
  & { showsRead: boolean, showsReading: boolean, showsProgress: boolean }

/** Another reader's page, as far as they let this reader see. */
export async function personProfile(db: Db, reader: Id, username: string, today: Day): Promise<PersonProfile> {
  // Destructuring takes the flags out, so spreading `facts` into the result doesn't expose them.
  // The username is lowercased before the comparison, so "BO" finds "bo".
  const { showsRead, showsReading, showsProgress, ...facts } = found(await firstRow<Facts>(db, sql`
    select ${personRecord} as person, ${relationTo(reader, users.id)} as relation, (
        select ${instant(friendships.since)} from friendships
        where ${friendships.userId} = ${reader} and ${friendships.friendId} = ${users.id}) as "friendsSince",
      bio, instagram, goodreads,
      ${seesShelf(reader, 'read')} as "showsRead", ${seesShelf(reader, 'reading')} as "showsReading",
      ${seesProgress(reader)} as "showsProgress"
    from users join reader_settings on ${readerSettings.userId} = ${users.id}
    where ${users.username} = ${username.toLowerCase()} and ${knows(reader, users.id)}`))
  const { id } = facts.person
  const year = Number(today.slice(0, 4))
  // `id` and `reader` are equal on one's own page, where there is no second person to share a read
  // with.
  const reads = id === reader ? [] : await readsOfBoth(db, reader, id)
  const together = finishedTogether(reads, reader, id)
  // Null means hidden and 0 means none: a reader who may not see the finished books gets null for
  // `booksThisYear`, while one who may gets 0 if nothing was finished. The argument `today` sets
  // both the year that is counted and the day for the streak.
  return {
    ...facts,
    year,
    booksThisYear: showsRead ? await countFinished(db, { reader: id, viewer: reader }, duringYear({}, year)) : null,
    streak: showsProgress ? (await readingDays(db, id)).streak(today) : null,
    reading: showsReading ? await booksInHand(db, reader, id, showsProgress, reads) : null,
    togetherCount: together.length,
    together: together.map(({ book }) => book),
  }
}

async function booksInHand(
  db: Db, reader: Id, person: Id, showsProgress: boolean, reads: SharedRead[],
): Promise<ReadingLine[]> {
  // `seesBook` filters book by book, so a hidden one is missing even when the shelf as a whole is
  // visible. The percentage is loaded in any case and is blanked below if progress is hidden.
  const books = await jsonList<{ book: Book, percent: number }>(db, sql`
    select json_build_object('book', ${bookRecord}, 'percent', ${userBooks.percent}) as record
    from user_books join works on ${works.id} = ${userBooks.workId} ${seenBy(reader)}
    where ${userBooks.userId} = ${person} and ${userBooks.status} = 'reading' and ${seesBook(reader)}
    order by ${latestFirst}`)
  // Somebody who isn't a member has no status, so the comparison is false for them as well as for
  // someone only invited.
  const isIn = (read: SharedRead, member: Id) => memberOf(read, member)?.status === 'joined'
  // Both must have joined and the read must not have ended. The check for a finished read applies
  // to buddy reads alone, so one of another kind still counts after everybody has finished.
  const running = reads.filter(read => isIn(read, reader) && isIn(read, person)
    && !read.ended && !(read.kind === 'buddy' && isFinished(read)))
  // The order of the books from the query is kept. If several running reads have the same book,
  // the first in the list supplies the id, kind and chapter.
  return books.parse().map(({ book, percent }) => {
    const read = running.find(read => read.book.id === book.id)
    return {
      book,
      groupReadId: read?.id ?? null,
      groupKind: read?.kind ?? null,
      chapter: (read && memberOf(read, person)?.chapter) ?? null,
      percent: showsProgress ? percent : null,
    }
  })
}

const coversShown = 4

/** What everybody may see of a reader's finished books, for a picture to share. */
export async function profileShare(db: Db, reader: Id): Promise<JsonText<ProfileShareData>> {
  // Only the level "everyone" passes, so a book shared with friends adds neither to the figures
  // nor to the covers.
  const shown = sql`${userBooks.userId} = ${reader} and ${userBooks.status} = 'read' and ${userBooks.level} = 'everyone'`
  // A book read twice has one cover.
  const isLatest = sql`not exists (
    select from user_books later where later.user_id = ${reader} and later.work_id = ${userBooks.workId}
      and later.status = 'read' and later.reread_index > ${userBooks.rereadIndex})`
  // `shown` alone limits the two totals, so each finished reading counts, while the covers also
  // need `isLatest`. With readings 0 and 1 of a work both finished, only reading 1 supplies a
  // cover. The inner query sorts in order to pick the first four rows, and the aggregate sorts
  // again to fix their order in the JSON.
  return found(await jsonOf<ProfileShareData>(db, sql`select ${record<ProfileShareData>({
    books: sql`(select count(*) from user_books where ${shown})`,
    pages: sql`(select coalesce(sum(${userBooks.totalPages}), 0) from user_books where ${shown})`,
    covers: sql`(
      select coalesce(json_agg(book order by finished_on desc nulls last, id), '[]') from (
        select ${bookRecord} as book, ${userBooks.finishedOn}, ${userBooks.id}
        from user_books join works on ${works.id} = ${userBooks.workId} ${seenBy(reader)}
        where ${shown} and ${isLatest}
        order by ${userBooks.finishedOn} desc nulls last, ${userBooks.id} limit ${coversShown}
      ) latest)`,
  })}`))
}
