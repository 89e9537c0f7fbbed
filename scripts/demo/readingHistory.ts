import { addDays, daysBetween, weekdayOf } from '@contract/days'
import type { Format } from '@contract/keys'
import type { Day } from '@contract/records'
import { parseRatedTitles, type DemoReader, type MorningReading, type Track } from './reader'
import { SeededRandom } from './seededRandom'

// Calculates the sessions of a demo reader backwards from today: which book, which pages, and when.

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
    const isInBreak = breaks.some(([from, to]) => daysAgo <= from && daysAgo >= to)
    const [month, dayOfMonth] = [day.slice(0, 7), Number(day.slice(8))]
    const random = new SeededRandom(`${username} ${month}`)
    const daysOff = [random.integer(1, 14), random.integer(15, 28)]
    return !isInBreak && !daysOff.includes(dayOfMonth)
  })
}

/** Returns all readings of a reader with their sessions, in no particular order. */
export function buildReadingHistory(reader: DemoReader, today: Day, pagesOf: (title: string) => number): Reading[] {
  const readingDays = findReadingDays(reader, today)
  const random = new SeededRandom(reader.username)
  return reader.tracks.flatMap((track, trackIndex) => {
    const { pagesPerDay, endedDaysAgo = 0, daysBetweenBooks = 0 } = track
    const estimateDayCount = (pages: number) => Math.max(1, Math.round(pages / pagesPerDay * random.between(0.8, 1.2)))
    // Each book gets the latest days that are left.
    let remainingDays = readingDays.filter(day => daysBetween(day, today) > endedDaysAgo)
    return booksOfTrack(track, pagesOf).map(book => {
      const dayCount = book.dayCount ?? estimateDayCount(book.lastPage)
      const days = remainingDays.slice(0, dayCount).reverse()
      remainingDays = remainingDays.slice(dayCount + daysBetweenBooks)
      const sessions = createSessions(days, book.lastPage, { reader, track, isMainTrack: trackIndex === 0, random })
      const morningSession = book.thisMorning && createMorningSession(today, book.lastPage, book.thisMorning)
      const { title, rating, pageCount } = book
      return {
        title, rating, pageCount, format: formatOf(track, random), isFinished: book.lastPage === pageCount,
        sessions: morningSession ? [...sessions, morningSession] : sessions,
      }
    })
  })
}

interface TrackBook {
  title: string
  rating: number | null
  pageCount: number
  /** Last page that was read before today. */
  lastPage: number
  /** Number of reading days. By default it follows from the pace. */
  dayCount?: number
  thisMorning?: MorningReading
}

/** Returns the books of a track, the latest first. */
function booksOfTrack({ current, finished }: Track, pagesOf: (title: string) => number): TrackBook[] {
  const finishedBooks = parseRatedTitles(finished).map(({ title, rating }) =>
    ({ title, rating, pageCount: pagesOf(title), lastPage: pagesOf(title) }))
  if (!current) return finishedBooks
  const { title, page: lastPage, pageCount = pagesOf(title), days: dayCount, thisMorning } = current
  return [{ title, rating: null, pageCount, lastPage, dayCount, thisMorning }, ...finishedBooks]
}

function formatOf({ format }: Track, random: SeededRandom): Format {
  return format ?? (random.happens(0.15) ? 'ebook' : 'paper')
}

/** Returns the session of this morning. Shortly after midnight there is none, since it would have begun yesterday. */
function createMorningSession(
  today: Day, startPage: number, { pages, minutes }: MorningReading,
): DemoSession | undefined {
  const seconds = minutes * 60 + 12
  const usualStart = new Date(`${today}T07:40:00`).getTime()
  const latestStart = Date.now() - seconds * 1000
  const startedAt = new Date(Math.min(usualStart, latestStart))
  const beganYesterday = startedAt < new Date(`${today}T00:00:00`)
  if (beganYesterday) return undefined
  return { day: today, startedAt, seconds, startPage, endPage: startPage + pages, timed: true }
}

const pagesPerMinute = 0.8
const audioPagesPerMinute = 0.55

interface SessionOptions {
  reader: DemoReader
  track: Track
  isMainTrack: boolean
  random: SeededRandom
}

/** Distributes the pages of a book over its days, with more of them at weekends. */
function createSessions(days: Day[], pages: number, options: SessionOptions): DemoSession[] {
  const { reader: { minMinutes }, track: { hour, format }, isMainTrack, random } = options
  const weights = days.map(day => random.between(0.6, 1.3) * (isWeekend(day) ? 1.5 : 1))
  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0)
  let weightSoFar = 0
  return days.map((day, index) => {
    const startPage = Math.round(pages * weightSoFar / totalWeight)
    weightSoFar += weights[index] ?? 0
    const isLastDay = index === days.length - 1
    const endPage = isLastDay ? pages : Math.round(pages * weightSoFar / totalWeight)
    const speed = (format === 'audio' ? audioPagesPerMinute : pagesPerMinute) * random.between(0.85, 1.15)
    // Almost every day, the reader spends at least the minimum time on the main book.
    const reachesMinimum = isMainTrack && !random.happens(0.03)
    const leastMinutes = reachesMinimum ? minMinutes + random.integer(0, 6) : 4
    const minutes = Math.max(leastMinutes, (endPage - startPage) / speed)
    const seconds = Math.round(minutes * 60) + random.integer(0, 50)
    const startedAt = chooseStartTime(day, hour, seconds, random)
    return { day, startedAt, seconds, startPage, endPage, timed: random.happens(0.9) }
  })
}

/** Returns a start time near the usual hour, sometimes on a weekend morning, and rarely at night. */
function chooseStartTime(day: Day, usualHour: number, seconds: number, random: SeededRandom): Date {
  let plannedHour = usualHour
  if (isWeekend(day) && random.happens(0.4)) plannedHour = 9.5
  else if (usualHour > 20 && random.happens(0.08)) plannedHour = 22.3
  const latestHour = 23.9 - seconds / 3600 // The session must end before midnight.
  const startHour = Math.min(latestHour, plannedHour + random.between(-0.6, 0.8))
  const startedAt = new Date(`${day}T00:00:00`)
  startedAt.setMinutes(startHour * 60, random.integer(0, 59))
  return startedAt
}
