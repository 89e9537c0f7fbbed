/*
 * Builds the review of a reader's year. The finished books are loaded once, and the totals of
 * books and pages, the genres, months, authors and extremes are computed from them in memory.
 * Reading time, last year's count, covers, streak, badges and the Top 5 come from their own
 * queries, which run one after the other.
 */
import { sql } from 'drizzle-orm'
import type { BookBrief, Id, TopAuthor, YearReview } from '@contract/records'
import { earnedBadge, mayBeShared } from '../badges/definitions'
import { queryJsonList, rows, type Db } from '../db'
import {
  loadBookBrief, countFinished, limitToYear, fastest, finishedConditions, loadFinishedBooks, genreShares,
  countMinutesRead, perMonth, sumOfPages,
  thickest, toHours, topAuthor, topMonths, type FinishedBook,
} from '../figures'
import type { Reader } from '../http/access'
import { bookBrief, userBooksWithJoins, coverUrl } from '../records/bookRecords'
import { loadReadingDays } from '../streak'
import { loadChosenTop5Books } from './top5'

export async function loadYearReview(db: Db, { id: reader, timeZone }: Reader, year: number): Promise<YearReview> {
  const period = limitToYear({}, year)
  const books = await loadFinishedBooks(db, { reader }, period)
  // `sharedAuthor` is computed from these alone, so it can differ from `topAuthor`. An author with
  // three books, two of them not shareable, has one left here and doesn't qualify.
  const shareableBooks = books.filter(book => book.shareable)
  const months = perMonth(books)
  return {
    year,
    totals: {
      books: books.length,
      pages: sumOfPages(books),
      hours: toHours(await countMinutesRead(db, { reader }, period)),
    },
    prevBooks: await countFinished(db, { reader }, limitToYear({}, year - 1)),
    covers: await loadBooksForCovers(db, reader, year),
    genres: genreShares(books).map(({ key, percent }) => ({ genre: key, percent })),
    topMonths: topMonths(months),
    perMonth: months,
    longestStreak: (await loadReadingDays(db, reader)).longestStreak(period.from, period.to),
    fastest: await loadBookBrief(db, reader, fastest(books)),
    thickest: await loadBookBrief(db, reader, thickest(books)),
    topAuthor: topAuthorOfSeveralBooks(books),
    sharedAuthor: topAuthorOfSeveralBooks(shareableBooks),
    badges: await loadBadgesOfYear(db, reader, year, timeZone),
    top5: await loadChosenTop5Books(db, reader, year),
  }
}

/** The author with the most books, or null if nobody has more than one. */
function topAuthorOfSeveralBooks(books: readonly FinishedBook[]): TopAuthor | null {
  // With one book each, the top author would only be the winner of a tie, so a count of 1 gives
  // null and 2 is the first that passes.
  const author = topAuthor(books)
  return author && author.books > 1 ? author : null
}

const maxCovers = 5

/** The books whose covers are shown for the year, those with an image first. Rereads count once. */
async function loadBooksForCovers(db: Db, reader: Id, year: number): Promise<BookBrief[]> {
  // `distinct on` keeps the first row of each work, so the order must begin with `work_id`. The
  // latest finish then wins, and the id settles a tie.
  const latestReadingOfEachWork = sql`
    select distinct on (work_id) id from user_books where ${finishedConditions({ reader }, limitToYear({}, year))}
    order by work_id, finished_on desc, id`
  // The order by work is useless for display, so the outer query sorts again. False sorts before
  // true, which puts books with a cover first. The limit applies last, so a book without a cover
  // appears only if fewer than five have one.
  const books = await queryJsonList<BookBrief>(db, sql`
    select ${bookBrief} as record from ${userBooksWithJoins(reader)} where user_books.id in (${latestReadingOfEachWork})
    order by ${coverUrl} is null, user_books.finished_on desc, user_books.id limit ${maxCovers}`)
  return books.parse()
}

async function loadBadgesOfYear(db: Db, reader: Id, year: number, timeZone: string): Promise<YearReview['badges']> {
  // The year is taken in the reader's time zone, so a badge earned around New Year counts for the
  // year on their own calendar.
  const yearEarned = sql`extract(year from earned_at at time zone ${timeZone})`
  // Badges that came from an import are left out. The inner join also drops the badges of a reader
  // without a row in `reader_settings`.
  const levels = await rows<{ key: string, shareable: boolean }>(db, sql`
    select key, ${mayBeShared()} as shareable
    from badge_levels join reader_settings on reader_settings.user_id = badge_levels.user_id
    where badge_levels.user_id = ${reader} and ${yearEarned} = ${year} and not from_import
    order by earned_at desc, key`)
  return levels.map(({ key, shareable }) => ({ ...earnedBadge(key), shareable }))
}
