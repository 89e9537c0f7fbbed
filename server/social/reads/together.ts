/*
 * Works out what readers have achieved by reading the same books: a summary of one shared read,
 * and statistics about two people over a year. The year view loads the reads of both, reduces them
 * to one finished read per work and derives its figures from that list. The summary starts from a
 * single read and goes on only if everybody has finished it. Both count messages with the same
 * query, and both ask `isShareable` whether a member's library entry may appear.
 */
import { sql } from 'drizzle-orm'
import { charactersOf } from '@contract/characters'
import { daysBetween } from '@contract/days'
import type { Book, Day, Id, Person, ReadShare, YearTogether } from '@contract/records'
import { firstRow, sqlArray, rows, type Db } from '../../db'
import { readerSettings, reviews, users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { personRecord } from '../../records/personRecord'
import { seesPerson, seesReview, shownToOthers, stricterLevel } from '../../visibility'
import { weeksOf } from './schedule'
import {
  lastFinishDay, isFinishedByAll, findMember, participantsOf, loadSharedReads, requireSharedRead,
  type Member, type SharedRead,
} from './sharedReads'

/** Loads the shared reads, current and past, that both readers have joined or finished. */
export function loadReadsOfBoth(db: Db, reader: Id, other: Id): Promise<SharedRead[]> {
  // The finish date keeps a read in the list after a member has left it. Without that condition,
  // leaving would erase a book that both have finished.
  const readsOf = (person: Id) => sql`(
    select read_id from read_members where user_id = ${person} and (status = 'joined' or finished_on is not null))`
  return loadSharedReads(db, reader, sql`group_reads.id in ${readsOf(reader)} and group_reads.id in ${readsOf(other)}`)
}

/**
 * A shared read that both have finished, seen from the reader's side. `bothFinishedOn` is the
 * later of the two finish days, so it decides the year in which the book counts.
 */
interface BookTogether {
  sharedRead: SharedRead
  book: Book
  ownMember: Member
  partnerMember: Member
  bothFinishedOn: Day
}

/** Returns each work that both readers finished in a shared read, latest first. `year` limits it to one year. */
export function booksFinishedTogether(sharedReads: SharedRead[], reader: Id, person: Id, year?: number) {
  const finishedReads = sharedReads.flatMap((sharedRead): BookTogether[] => {
    const ownMember = findMember(sharedRead, reader)
    const partnerMember = findMember(sharedRead, person)
    if (!ownMember?.finishedOn || !partnerMember?.finishedOn) return []
    // Days are strings like 2025-03-05, so comparing them as text orders them by date. If one
    // finished on 2024-12-30 and the other on 2025-01-03, the book counts for 2025.
    const hasPartnerFinishedLater = partnerMember.finishedOn > ownMember.finishedOn
    const bothFinishedOn = hasPartnerFinishedLater ? partnerMember.finishedOn : ownMember.finishedOn
    return [{ sharedRead, book: sharedRead.book, ownMember, partnerMember, bothFinishedOn }]
  })
  // The year is filtered before repeated works are dropped. A work read together in 2024 and again
  // in 2025 therefore counts in each of these years, but only once, for 2025, if no year is given.
  const latestFirst = finishedReads
    .filter(({ bothFinishedOn }) => year === undefined || Number(bothFinishedOn.slice(0, 4)) === year)
    .sort((a, b) => b.bothFinishedOn.localeCompare(a.bothFinishedOn))
  // The list is sorted, so the first match is the latest read of the work. The filter below
  // compares objects, not days, so one entry remains even if two reads of a work ended on the same
  // day.
  const latestReadOf = (workId: Id) => latestFirst.find(({ book }) => book.id === workId)
  return latestFirst.filter(finishedRead => finishedRead === latestReadOf(finishedRead.book.id))
}

async function countMessages(db: Db, readIds: Id[]): Promise<number> {
  // The count covers all topics and authors of the reads. An empty list matches no message and
  // gives 0.
  const row = await firstRow<{ count: number }>(db, sql`
    select count(*)::int as count from messages where read_id = any(${sqlArray(readIds, 'uuid')})`)
  return row?.count ?? 0
}

/** Loads the summary that members can share once all of them have finished. */
export async function loadSharedReadSummary(db: Db, reader: Id, readId: Id): Promise<ReadShare> {
  const sharedRead = await requireSharedRead(db, reader, readId)
  const viewer = requireFound(findMember(sharedRead, reader))
  // Somebody who finished and then left can still load the summary. A reader who was only invited
  // gets the same error as for a read that doesn't exist.
  const hasTakenPart = viewer.status === 'joined' || viewer.finished
  if (!hasTakenPart) throw new ApiError('not_found')
  // This has to come before `lastFinishDay`, whose result is used below without a check for a
  // missing day.
  if (!isFinishedByAll(sharedRead)) throw new ApiError('not_finished')

  // The viewer stays in the list even if hidden or not shareable, while others must pass both
  // checks. The comparison is by identity, so `participantsOf` has to return the same objects as
  // `findMember`.
  const readers = participantsOf(sharedRead)
    .filter(member => member === viewer || (!member.hidden && isShareable(member)))
  const quotes = await loadQuotes(db, reader, readers.flatMap(({ reading }) => reading?.id ?? []))
  const finishDay = lastFinishDay(sharedRead)
  const readerSummaries = readers.map(({ person, reading }) => ({
    me: person.id === reader,
    person,
    rating: reading?.rating ?? null,
    quote: quotes.get(reading?.id ?? '') ?? null,
  }))
  // The viewer is put first, and the others keep their order. `days` includes the first and the
  // last day: 1 March to 5 March is a difference of 4 and gives 5. The minimum of 1 covers a group
  // that finished before its planned start.
  return {
    book: sharedRead.book,
    readers: [...readerSummaries.filter(({ me }) => me), ...readerSummaries.filter(({ me }) => !me)],
    days: Math.max(1, daysBetween(firstStartDay(sharedRead, readers), finishDay) + 1),
    chapters: sharedRead.chapterCount,
    messages: await countMessages(db, [sharedRead.id]),
    finishedOn: finishDay,
    year: Number(finishDay.slice(0, 4)),
    shareable: isShareable(viewer),
  }
}

/**
 * The planned start is the initial value, so a late start never moves the result. With a plan for
 * 10 March and readers who started on 8 and 12 March, it returns 8 March. Members left out of the
 * summary have no influence, since only the listed readers are passed.
 */
function firstStartDay(sharedRead: SharedRead, readers: Member[]): Day {
  const readerStartDays = readers.flatMap(({ reading }) => reading?.startedOn ?? [])
  return readerStartDays.reduce((earliest, day) => day < earliest ? day : earliest, sharedRead.startsOn)
}

/** Whether the member lets others see the book. If it's no longer in the member's library, it counts as visible. */
const isShareable = ({ reading }: Member) => reading?.shareable !== false

const maxQuoteLength = 300

/** Removes the character that exceeds the limit. An emoji is removed as a whole, even if it has several code points. */
function shortenQuote(quote: string): string {
  // The query loads up to 301 code points, so a length above 300 means that the text has to be
  // shortened. A plain text of 301 letters becomes 300 letters and an ellipsis, while one of
  // exactly 300 stays as it is.
  const isTooLong = [...quote].length > maxQuoteLength
  return isTooLong ? `${charactersOf(quote).slice(0, -1).join('')}…` : quote
}

/** Loads the beginnings of the reviews of these readings, except private ones and spoilers. */
async function loadQuotes(db: Db, reader: Id, readingIds: Id[]): Promise<Map<Id, string>> {
  // The stricter of the review's own level and the reader's general setting applies. The condition
  // has no exception for the viewer's own review, because the summary is meant to be passed on.
  const quotes = await rows<{ id: Id, quote: string }>(db, sql`
    select user_books.id as id, left(reviews.text, ${maxQuoteLength + 1}) as quote
    from reviews join user_books on user_books.id = reviews.user_book_id
      join reader_settings on reader_settings.user_id = user_books.user_id
    where user_books.id = any(${sqlArray(readingIds, 'uuid')}) and not reviews.spoiler and reviews.text <> ''
      and ${seesReview(reader)} and ${shownToOthers(stricterLevel(reviews.visibility, readerSettings.reviewsVisibility))}`)
  return new Map(quotes.map(({ id, quote }) => [id, shortenQuote(quote)]))
}

const maxCovers = 5

/** Loads statistics about the books that the reader and a partner finished together in a year. */
export async function loadYearTogether(db: Db, reader: Id, partnerId: Id, year: number): Promise<YearTogether> {
  // An unknown partner, one the reader may not see and the reader's own id all give no row, so
  // they can't be told apart.
  const { partner } = requireFound(await firstRow<{ partner: Person }>(db, sql`
    select ${personRecord} as partner from users
    where users.id = ${partnerId} and users.id <> ${reader} and ${seesPerson(reader, users.id)}`))
  const sharedReads = await loadReadsOfBoth(db, reader, partnerId)
  const books = booksFinishedTogether(sharedReads, reader, partnerId, year)

  // The totals below use `books`, but whatever reveals a title uses this shorter list. The count
  // can therefore be higher than the number of titles behind the covers, the favourite and the
  // longest read.
  const shareableBooks = books.filter(({ ownMember, partnerMember }) =>
    isShareable(ownMember) && isShareable(partnerMember))
  const bookWeeks = shareableBooks.map(({ book, sharedRead }) => ({ book, weeks: weeksOf(sharedRead) }))
  // `loadSharedReadSummary` rejects a read that somebody hasn't finished, so only an id that
  // passes the same check is offered.
  const latestBuddyRead = shareableBooks.find(({ sharedRead }) => sharedRead.kind === 'buddy' && isFinishedByAll(sharedRead))
  return {
    year,
    partner,
    books: books.length,
    pages: books.reduce((sum, { ownMember, sharedRead }) =>
      sum + (ownMember.reading?.pages ?? sharedRead.pages ?? 0), 0),
    buddyReads: books.filter(({ sharedRead }) => sharedRead.kind === 'buddy').length,
    readAlongs: books.filter(({ sharedRead }) => sharedRead.kind === 'club').length,
    messages: await countMessages(db, books.map(({ sharedRead }) => sharedRead.id)),
    covers: shareableBooks.slice(0, maxCovers).map(({ book }) => book),
    favourite: findHighest(shareableBooks.flatMap(averageRatingOfBoth), ({ rating }) => rating),
    longest: findHighest(bookWeeks, ({ weeks }) => weeks),
    latestReadId: latestBuddyRead?.sharedRead.id ?? null,
  }
}

/**
 * Returns a list so that `flatMap` drops books without two ratings. Rounding the sum before
 * halving it gives steps of 0.5: ratings of 3.5 and 4 add up to 7.5, which is rounded to 8 and
 * gives 4.
 */
function averageRatingOfBoth({ book, ownMember, partnerMember }: BookTogether): { book: Book, rating: number }[] {
  const ownRating = ownMember.reading?.rating
  const partnerRating = partnerMember.reading?.rating
  if (!ownRating || !partnerRating) return []
  return [{ book, rating: Math.round(ownRating + partnerRating) / 2 }]
}

/** Returns the item with the highest value. In a tie, the first one wins, since the lists start with the latest. */
function findHighest<T>(items: readonly T[], value: (item: T) => number): T | null {
  // Only a strictly higher value replaces the best one, so weeks of 4, 6 and 6 return the second
  // item. An empty list gives null.
  return items.reduce<T | null>((best, item) => best === null || value(item) > value(best) ? item : best, null)
}
