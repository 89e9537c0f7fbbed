/*
 * Builds a reader's statistics for a month, a year or all time. Each loader narrows the filter to
 * its period, loads the finished books and the minutes read by separate queries, and derives the
 * other figures from those in memory. Titles and the like are fetched at the end, for just the
 * books that are shown. The caller passes in `today`, and days and months are compared as
 * zero-padded strings, whose alphabetical order is also their calendar order.
 */
import { sql } from 'drizzle-orm'
import { addDays, daysInMonth, mondayOf, weekNumber } from '@contract/days'
import { formats } from '@contract/keys'
import type { AllTimeStats, Day, Id, Month, MonthStats, Totals, YearStats } from '@contract/records'
import { firstRow, type Db } from '../db'
import {
  loadBookBrief, loadBookBriefs, countBy, limitToPeriod, limitToYear, fastest, loadFinishedBooks, genreShares,
  loadMinutesByDay, countMinutesRead, perMonth,
  sharesFromCounts, sumOfPages, thickest, thinnest, toHours, topAuthor, topMonths, type FigureFilter, type FinishedBook,
} from '../figures'
import { hasReadingActivity, loadReadingDays, loadStreakKind } from '../streak'

/**
 * Minutes come in separately because time also counts for books that aren't finished, so hours
 * can't be derived from `books`.
 */
export const totalsOf = (books: readonly FinishedBook[], minutes: number): Totals =>
  ({ books: books.length, pages: sumOfPages(books), hours: toHours(minutes) })

const sumOfMinutes = (days: readonly { minutes: number }[]) => days.reduce((sum, { minutes }) => sum + minutes, 0)

export async function loadMonthStats(
  db: Db, reader: Id, month: Month, today: Day, filter: FigureFilter,
): Promise<MonthStats> {
  // For 2025-02 this gives 2025-02-01 and 2025-02-28, both part of the month.
  const [firstDay, lastDay] = [`${month}-01`, `${month}-${daysInMonth(month)}`]
  const period = limitToPeriod(filter, firstDay, lastDay)
  const books = await loadFinishedBooks(db, { reader }, period)
  const days = await loadMinutesByDay(db, { reader }, period)
  const minutes = sumOfMinutes(days)
  // A running month ends at today, so that weeks still to come don't lower the weekly average. For
  // a future month this lies before `firstDay`, which leaves no weeks.
  const lastDaySoFar = lastDay < today ? lastDay : today
  // `days` holds just this month's days, so a week shared with another month shows only part of
  // its minutes. The week of Monday 2025-02-24 counts 1 and 2 March for March, but not 28
  // February.
  const weeks = mondaysBetween(firstDay, lastDaySoFar).map(monday => ({
    week: weekNumber(monday),
    minutes: sumOfMinutes(days.filter(({ day }) => mondayOf(day) === monday)),
  }))
  // The average divides by all weeks touched so far, even partial ones, and is 0 if there are
  // none. `hasPrev` disregards the filter.
  return {
    totals: totalsOf(books, minutes),
    genres: genreShares(books).map(({ key: genre, count, percent }) => ({ genre, books: count, percent })),
    fastest: await loadBookBrief(db, reader, fastest(books)),
    books: await loadBookBriefs(db, reader, books.map(book => book.id)),
    weeks,
    avgHoursPerWeek: weeks.length ? hoursWithOneDecimal(minutes / weeks.length) : 0,
    ...await loadMonthStreak(db, reader, month, today),
    hasPrev: await hasReadBefore(db, reader, firstDay),
    hasNext: month < today.slice(0, 7),
  }
}

const minutesPerTenthOfHour = 6
/**
 * Three weeks with 105 minutes average 35, which is 5.83 tenths of an hour, rounded to 6 and shown
 * as 0.6.
 */
const hoursWithOneDecimal = (minutes: number) => Math.round(minutes / minutesPerTenthOfHour) / 10

/** The Mondays of all weeks that overlap a period. */
function mondaysBetween(from: Day, to: Day): Day[] {
  // Needed for future months: from 2025-04-01 to 2025-03-31, the loop would otherwise return
  // Monday 31 March.
  if (from > to) return []
  const mondays: Day[] = []
  // The first Monday can precede `from`: 2025-03-01 is a Saturday, so its week starts on
  // 2025-02-24.
  for (let monday = mondayOf(from); monday <= to; monday = addDays(monday, 7)) mondays.push(monday)
  return mondays
}

/** The current streak, or for a past month the longest one within it. */
async function loadMonthStreak(
  db: Db, reader: Id, month: Month, today: Day,
): Promise<Pick<MonthStats, 'streak' | 'streakKind'>> {
  const streakKind = await loadStreakKind(db, reader)
  const days = await loadReadingDays(db, reader)
  // A future month isn't past either, so it shows the current streak too.
  const isPastMonth = month < today.slice(0, 7)
  const streak = isPastMonth
    ? days.longestStreakOfKind(streakKind, `${month}-01`, `${month}-${daysInMonth(month)}`)
    : days.streakOfKind(streakKind, today)
  return { streak, streakKind }
}

async function hasReadBefore(db: Db, reader: Id, day: Day): Promise<boolean> {
  const hasReadingLog = sql`exists (
    select from reading_log where reading_log.user_id = ${reader} and day < ${day} and ${hasReadingActivity})`
  // Books can be marked as read without any logged reading, so the log alone would miss them.
  const hasFinishedBook = sql`exists (
    select from user_books
    where user_books.user_id = ${reader} and user_books.status = 'read' and user_books.finished_on < ${day})`
  // The quotes keep the capital letter, since Postgres folds unquoted names to lower case.
  const row = await firstRow<{ hasRead: boolean }>(db, sql`select ${hasReadingLog} or ${hasFinishedBook} as "hasRead"`)
  return row?.hasRead ?? false
}

export async function loadYearStats(
  db: Db, reader: Id, year: number, today: Day, filter: FigureFilter,
): Promise<YearStats> {
  const period = limitToYear(filter, year)
  const books = await loadFinishedBooks(db, { reader }, period)
  const months = perMonth(books)
  // `hasPrev` takes the start of the year from an empty filter, so that the reader's filter can't
  // move it.
  return {
    totals: totalsOf(books, await countMinutesRead(db, { reader }, period)),
    perMonth: months,
    topMonths: topMonths(months).slice(0, 3),
    genres: genreShares(books).map(({ key: genre, percent }) => ({ genre, percent })),
    formats: formatShares(books),
    hasPrev: await hasReadBefore(db, reader, limitToYear({}, year).from),
    hasNext: year < Number(today.slice(0, 4)),
  }
}

function formatShares(books: readonly FinishedBook[]): YearStats['formats'] {
  return sharesFromCounts(countBy(books, book => book.format), formats)
    .map(({ key: format, percent }) => ({ format, percent }))
}

export async function loadAllTimeStats(db: Db, reader: Id, filter: FigureFilter): Promise<AllTimeStats> {
  const books = await loadFinishedBooks(db, { reader }, filter)
  // Flattening an empty array drops the unrated books, while `??` would keep a rating of 0.
  const ratings = books.flatMap(book => book.rating ?? [])
  const thickestBook = thickest(books)
  const thinnestBook = thinnest(books)
  // With a single book, both picks are the same object, and `thinnest` is then null instead of
  // repeating it.
  return {
    totals: {
      ...totalsOf(books, await countMinutesRead(db, { reader }, filter)),
      rated: ratings.length, avgRating: average(ratings),
    },
    perYear: countBooksPerYear(books),
    ratings: ratings.length ? countByStars(ratings) : [],
    topAuthor: topAuthor(books),
    sharedAuthor: topAuthor(books.filter(book => book.shareable)),
    thickest: await loadBookBrief(db, reader, thickestBook),
    thinnest: thinnestBook === thickestBook ? null : await loadBookBrief(db, reader, thinnestBook),
  }
}

function countByStars(ratings: readonly number[]): AllTimeStats['ratings'] {
  // Half stars round up: 4.5 counts as 5 stars and 0.5 as 1.
  const counts = countBy(ratings, Math.ceil)
  return [1, 2, 3, 4, 5].map(stars => ({ stars, books: counts.get(stars) ?? 0 }))
}

/** The average with one decimal, or null without ratings. */
export function average(ratings: readonly number[]): number | null {
  if (!ratings.length) return null
  const sum = ratings.reduce((total, rating) => total + rating, 0)
  // Ratings of 4.5 and 4 average 4.25, so 42.5 rounds to 43 and gives 4.3.
  return Math.round(10 * sum / ratings.length) / 10
}

/** The number of books in each year from the first finish to the last, including years without any. */
function countBooksPerYear(books: readonly FinishedBook[]): AllTimeStats['perYear'] {
  // Books without a finish date are left out here, so the years can add up to less than the total.
  const finishYears = books.flatMap(({ finishedOn }) => finishedOn ? Number(finishedOn.slice(0, 4)) : [])
  if (!finishYears.length) return []
  const counts = countBy(finishYears, year => year)
  const [firstYear, lastYear] = [Math.min(...finishYears), Math.max(...finishYears)]
  // Finishes in 2023 and 2025 give a length of 3, with 0 books for 2024.
  return Array.from({ length: lastYear - firstYear + 1 }, (_, index) => {
    const year = firstYear + index
    return { year, books: counts.get(year) ?? 0 }
  })
}
