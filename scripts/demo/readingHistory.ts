import { addDays, daysBetween, weekdayOf } from '@contract/days'
import type { Format } from '@contract/keys'
import type { Day, Month } from '@contract/records'
import { parseRatedTitles, type CurrentReading, type DemoReader, type Track } from './reader'
import { SeededRandom } from './seededRandom'

export interface DemoSession {
  day: Day
  startedAt: Date
  seconds: number
  startPage: number
  endPage: number
  timed: boolean
}

export interface Reading {
  title: string
  rating: number | null
  format: Format
  pageCount: number
  isFinished: boolean
  /** In chronological order. */
  sessions: DemoSession[]
}

const maxHistoryDays = 365 * 6

const isWeekend = (day: Day) => weekdayOf(day) > 4

/** Returns the days with reading, the latest first: all except two a month and the breaks. */
function findReadingDays({ username, breaks = [] }: DemoReader, today: Day): Day[] {
  const days = Array.from({ length: maxHistoryDays }, (_, index) => addDays(today, -1 - index))
  return days.filter(day => {
    const daysAgo = daysBetween(day, today)
    const isInBreak = breaks.some(([startDaysAgo, endDaysAgo]) => daysAgo <= startDaysAgo && daysAgo >= endDaysAgo)
    const [month, dayOfMonth] = [day.slice(0, 7), Number(day.slice(8))]
    return !isInBreak && !daysOffInMonth(username, month).includes(dayOfMonth)
  })
}

/** Returns two days of the month, which are the same in each call. */
function daysOffInMonth(username: string, month: Month): number[] {
  const random = new SeededRandom(`${username} ${month}`)
  return [random.integer(1, 14), random.integer(15, 28)]
}

/** Calculates a reader's readings with their sessions, backwards from today. They are in no particular order. */
export function buildReadingHistory(reader: DemoReader, today: Day, pagesOf: (title: string) => number): Reading[] {
  const readingDays = findReadingDays(reader, today)
  const random = new SeededRandom(reader.username)
  return reader.tracks.flatMap((track, trackIndex) => {
    const daysOfTrack = readingDays.filter(day => daysBetween(day, today) > (track.endedDaysAgo ?? 0))
    const options = { reader, track, isMainTrack: trackIndex === 0, today, random }
    return createReadings(booksOfTrack(track, pagesOf), daysOfTrack, options)
  })
}

/** Gives each book the latest days that are left. Books and days are in order, the latest first. */
function createReadings(books: TrackBook[], daysNewestFirst: Day[], options: ReadingOptions): Reading[] {
  const { track: { pagesPerDay, daysBetweenBooks = 0 }, random } = options
  const estimateDayCount = (pages: number) => Math.max(1, Math.round(pages / pagesPerDay * random.between(0.8, 1.2)))
  let remainingDays = daysNewestFirst
  return books.map(book => {
    const dayCount = book.dayCount ?? estimateDayCount(book.lastPage)
    const daysOfBook = remainingDays.slice(0, dayCount)
    remainingDays = remainingDays.slice(dayCount + daysBetweenBooks)
    return createReading(book, daysOfBook.reverse(), options)
  })
}

function createReading(book: TrackBook, days: Day[], options: ReadingOptions): Reading {
  const { title, rating, pageCount, lastPage } = book
  const { track, today, random } = options
  const sessions = createSessions(days, lastPage, options)
  const morningSession = createMorningSession(today, book)
  if (morningSession) sessions.push(morningSession)
  const format = track.format ?? (random.happens(0.15) ? 'ebook' : 'paper')
  return { title, rating, pageCount, format, isFinished: lastPage === pageCount, sessions }
}

interface ReadingOptions {
  reader: DemoReader
  track: Track
  isMainTrack: boolean
  today: Day
  random: SeededRandom
}

interface TrackBook extends CurrentReading {
  rating: number | null
  pageCount: number
}

/** Returns the books of a track, the latest first. */
function booksOfTrack({ current, finished }: Track, pagesOf: (title: string) => number): TrackBook[] {
  const finishedBooks = parseRatedTitles(finished).map(({ title, rating }) =>
    ({ title, rating, pageCount: pagesOf(title), lastPage: pagesOf(title) }))
  if (!current) return finishedBooks
  const pageCount = current.pageCount ?? pagesOf(current.title)
  return [{ ...current, rating: null, pageCount }, ...finishedBooks]
}

/** Returns this morning's session. Shortly after midnight there is none, since it would have begun yesterday. */
function createMorningSession(today: Day, { lastPage, thisMorning }: TrackBook): DemoSession | undefined {
  if (!thisMorning) return undefined
  const seconds = thisMorning.minutes * 60 + 12
  const usualStart = new Date(`${today}T07:40:00`).getTime()
  const latestStart = Date.now() - seconds * 1000
  const startedAt = new Date(Math.min(usualStart, latestStart))
  const beganYesterday = startedAt < new Date(`${today}T00:00:00`)
  if (beganYesterday) return undefined
  return { day: today, startedAt, seconds, startPage: lastPage, endPage: lastPage + thisMorning.pages, timed: true }
}

function createSessions(days: Day[], pages: number, options: ReadingOptions): DemoSession[] {
  const { track: { hour }, random } = options
  const weights = days.map(day => random.between(0.6, 1.3) * (isWeekend(day) ? 1.5 : 1))
  const endPages = distributePages(pages, weights)
  return days.map((day, index) => {
    const startPage = endPages[index - 1] ?? 0
    const endPage = endPages[index] ?? pages
    const minutes = chooseMinutes(endPage - startPage, options)
    const seconds = Math.round(minutes * 60) + random.integer(0, 50)
    const startedAt = chooseStartTime(day, hour, seconds, random)
    return { day, startedAt, seconds, startPage, endPage, timed: random.happens(0.9) }
  })
}

/** Distributes pages over days in proportion to their weights. Returns the last page of each day. */
function distributePages(pages: number, weights: number[]): number[] {
  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0)
  let weightSoFar = 0
  return weights.map(weight => {
    weightSoFar += weight
    return Math.round(pages * weightSoFar / totalWeight)
  })
}

/** Returns how long a session takes. Almost every day, the reader spends the minimum time on the main book. */
function chooseMinutes(pageCount: number, { reader, track, isMainTrack, random }: ReadingOptions): number {
  const pagesPerMinute = track.format === 'audio' ? 0.55 : 0.8
  const minutesForPages = pageCount / (pagesPerMinute * random.between(0.85, 1.15))
  const reachesDailyMinimum = isMainTrack && !random.happens(0.03)
  const shortestSession = reachesDailyMinimum ? reader.minMinutes + random.integer(0, 6) : 4
  return Math.max(shortestSession, minutesForPages)
}

/** Returns a time near the usual hour, or sometimes in the morning at weekends, and rarely late at night. */
function chooseStartTime(day: Day, usualHour: number, durationSeconds: number, random: SeededRandom): Date {
  let plannedHour = usualHour
  if (isWeekend(day) && random.happens(0.4)) plannedHour = 9.5
  else if (usualHour > 20 && random.happens(0.08)) plannedHour = 22.3
  const latestHour = 23.9 - durationSeconds / 3600 // The session must end before midnight.
  const startHour = Math.min(latestHour, plannedHour + random.between(-0.6, 0.8))
  const startedAt = new Date(`${day}T00:00:00`)
  startedAt.setMinutes(startHour * 60, random.integer(0, 59))
  return startedAt
}
