import { sql } from 'drizzle-orm'
import { daysBetween } from '@contract/days'
import type { Book, Day, Id, Person, ReadShare, YearTogether } from '@contract/records'
import { firstRow, sqlArray, rows, type Db } from '../../db'
import { readerSettings, reviews, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { personRecord } from '../../records/personRecord'
import { seesPerson, seesReview, shownToOthers, stricterLevel } from '../../visibility'
import { weeksOf } from './schedule'
import {
  lastFinishDay, isFinishedByAll, isParticipant, findMember, participantsOf, loadSharedReads, type Member,
  type SharedRead,
} from './sharedReads'

/** The shared reads that both people are in or have finished, running or over. */
export function sharedReadsOfBoth(db: Db, reader: Id, other: Id): Promise<SharedRead[]> {
  const readBy = (person: Id) => sql`(
    select read_id from read_members where user_id = ${person} and (status = 'joined' or finished_on is not null))`
  return loadSharedReads(db, reader, sql`group_reads.id in ${readBy(reader)} and group_reads.id in ${readBy(other)}`)
}

interface Shared {
  read: SharedRead
  book: Book
  own: Member
  other: Member
  /** When the second of the two finished. */
  day: Day
}

/** The works that both finished in a shared read, latest first: ever, or in one year. */
export function finishedTogether(reads: SharedRead[], reader: Id, person: Id, year?: number): Shared[] {
  const shared = reads.flatMap((read): Shared[] => {
    const [own, other] = [findMember(read, reader), findMember(read, person)]
    if (!own?.finishedOn || !other?.finishedOn) return []
    const day = own.finishedOn > other.finishedOn ? own.finishedOn : other.finishedOn
    return [{ read, book: read.book, own, other, day }]
  }).filter(({ day }) => year === undefined || Number(day.slice(0, 4)) === year)
    .sort((a, b) => b.day.localeCompare(a.day))
  return shared.filter(({ book }, index) => shared.findIndex(other => other.book.id === book.id) === index)
}

const countMessages = async (db: Db, readIds: Id[]) => (await firstRow<{ count: number }>(db, sql`
  select count(*)::int as count from messages where read_id = any(${sqlArray(readIds, 'uuid')})`))?.count ?? 0

/** What is told of a read that everybody has finished. */
export async function sharedReadSummary(db: Db, reader: Id, readId: Id): Promise<ReadShare> {
  const read = requireFound((await loadSharedReads(db, reader, sql`group_reads.id = ${readId}`))[0])
  const own = requireFound(findMember(read, reader))
  if (own.status !== 'joined' && !isParticipant(own)) throw new ApiError('not_found')
  if (!isFinishedByAll(read)) throw new ApiError('not_finished')

  const readers = participantsOf(read).filter(member => member === own || (!member.hidden && isShown(member)))
  const quotes = await quotesFrom(db, reader, readers.flatMap(({ reading }) => reading?.id ?? []))
  const lastDay = lastFinishDay(read)
  const firstDay = [read.startsOn, ...readers.flatMap(({ reading }) => reading?.startedOn ?? [])].sort()[0] ?? lastDay
  const told = readers.map(({ person, reading }) => ({
    me: person.id === reader,
    person,
    rating: reading?.rating ?? null,
    quote: quotes.get(reading?.id ?? '') ?? null,
  }))
  return {
    book: read.book,
    readers: [...told.filter(({ me }) => me), ...told.filter(({ me }) => !me)],
    days: Math.max(1, daysBetween(firstDay, lastDay) + 1),
    chapters: read.chapterCount,
    messages: await countMessages(db, [read.id]),
    finishedOn: lastDay,
    year: Number(lastDay.slice(0, 4)),
    shareable: isShown(own),
  }
}

/** Whether somebody lets others see the book; a removed one hides nothing. */
const isShown = ({ reading }: Member) => reading?.shareable !== false

/** What readers wrote about their readings, unless it gives the plot away or was written for themselves alone. */
async function quotesFrom(db: Db, reader: Id, readings: Id[]): Promise<Map<Id, string>> {
  const quotes = await rows<{ id: Id, text: string }>(db, sql`
    select user_books.id as id, reviews.text as text
    from reviews join user_books on user_books.id = reviews.user_book_id
      join reader_settings on reader_settings.user_id = user_books.user_id
    where user_books.id = any(${sqlArray(readings, 'uuid')}) and not reviews.spoiler and reviews.text <> ''
      and ${seesReview(reader)} and ${shownToOthers(stricterLevel(reviews.visibility, readerSettings.reviewsVisibility))}`)
  return new Map(quotes.map(({ id, text }) => [id, text]))
}

const coversShown = 5

/** A year of reading with one other person. */
export async function yearTogether(db: Db, reader: Id, partnerId: Id, year: number): Promise<YearTogether> {
  const { partner } = requireFound(await firstRow<{ partner: Person }>(db, sql`
    select ${personRecord} as partner from users
    where users.id = ${partnerId} and users.id <> ${reader} and ${seesPerson(reader, users.id)}`))
  const reads = await sharedReadsOfBoth(db, reader, partnerId)
  const shared = finishedTogether(reads, reader, partnerId, year)

  const shown = shared.filter(({ own, other }) => isShown(own) && isShown(other))
  const rated = shown.flatMap(({ book, own, other }) => own.reading?.rating && other.reading?.rating
    ? [{ book, rating: Math.round(own.reading.rating + other.reading.rating) / 2 }] : [])
  const planned = shown.map(({ book, read }) => ({ book, weeks: weeksOf(read) }))
  const shareable = shown.find(({ read }) => read.kind === 'buddy' && isFinishedByAll(read))
  return {
    year,
    partner,
    books: shared.length,
    pages: shared.reduce((sum, { own, read }) => sum + (own.reading?.pages ?? read.pages ?? 0), 0),
    buddyReads: shared.filter(({ read }) => read.kind === 'buddy').length,
    readAlongs: shared.filter(({ read }) => read.kind === 'club').length,
    messages: await countMessages(db, shared.map(({ read }) => read.id)),
    covers: shown.slice(0, coversShown).map(({ book }) => book),
    favourite: highest(rated, ({ rating }) => rating),
    longest: highest(planned, ({ weeks }) => weeks),
    latestReadId: shareable?.read.id ?? null,
  }
}

/** The latest of those that are equal. */
function highest<T>(items: readonly T[], value: (item: T) => number): T | null {
  return items.reduce<T | null>((best, item) => best === null || value(item) > value(best) ? item : best, null)
}
