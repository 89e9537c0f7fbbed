import { addDays, daysBetween, weekdayOf } from '@contract/days'
import type { Format } from '@contract/keys'
import type { Day } from '@contract/records'
import { parseRatedTitles, type DemoReader, type Track } from './reader'
import { SeededRandom } from './seededRandom'

// Calculates the sessions of a demo reader backwards from today: which book, which pages, and when.

export interface DemoSession {
  day: Day
  at: Date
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
  finished: boolean
  /** In chronological order. */
  sittings: DemoSession[]
}

const oldest = 365 * 6

/** Returns the days with reading, the latest first: all except two a month and the breaks. */
function readingDays({ username, breaks = [] }: DemoReader, today: Day): Day[] {
  const days = Array.from({ length: oldest }, (_, index) => addDays(today, -1 - index))
  return days.filter(day => {
    const ago = daysBetween(day, today)
    if (breaks.some(([from, to]) => ago <= from && ago >= to)) return false
    const chance = new SeededRandom(`${username} ${day.slice(0, 7)}`)
    return ![chance.whole(1, 14), chance.whole(15, 28)].includes(Number(day.slice(8)))
  })
}

/** Returns all readings of a reader with their sessions, in no particular order. */
export function buildReadingHistory(reader: DemoReader, today: Day, pagesOf: (title: string) => number): Reading[] {
  const days = readingDays(reader, today)
  const chance = new SeededRandom(reader.username)
  return reader.tracks.flatMap((track, place) => {
    const { now, since = 0, rest = 0 } = track
    let next = days.findIndex(day => daysBetween(day, today) > since)
    const takeDays = (pages: number, count = Math.round(pages / track.pace * chance.between(0.8, 1.2))) => {
      const taken = days.slice(next, next += Math.max(1, count))
      next += rest
      return taken.reverse()
    }
    const readings: Reading[] = []
    const add = (title: string, rating: number | null, pageCount: number, page: number, taken: Day[]) => {
      const sittings = spread(taken, page, reader, track, place === 0, chance)
      const finished = page === pageCount
      readings.push({ title, rating, pageCount, format: formatOf(track, chance), finished, sittings })
      return sittings
    }
    if (now) {
      const sittings = add(now.title, null, now.copy ?? pagesOf(now.title), now.page, takeDays(now.page, now.days))
      if (now.today) sittings.push(...thisMorning(today, now.page, now.today))
    }
    for (const { title, rating } of parseRatedTitles(track.finished)) {
      add(title, rating, pagesOf(title), pagesOf(title), takeDays(pagesOf(title)))
    }
    return readings
  })
}

function formatOf({ format }: Track, chance: SeededRandom): Format {
  return format ?? (chance.happens(0.15) ? 'ebook' : 'paper')
}

/** Returns the session of this morning, or none shortly after midnight. */
function thisMorning(
  today: Day, startPage: number, { pages, minutes }: { pages: number, minutes: number },
): DemoSession[] {
  const now = new Date()
  const seconds = minutes * 60 + 12
  const at = new Date(Math.min(new Date(`${today}T07:40:00`).getTime(), now.getTime() - seconds * 1000))
  const isToday = at >= new Date(`${today}T00:00:00`)
  return isToday ? [{ day: today, at, seconds, startPage, endPage: startPage + pages, timed: true }] : []
}

const pagesAMinute = 0.8
const audioPagesAMinute = 0.55

/** Distributes the pages of a book over its days, with more of them at weekends. */
function spread(
  days: Day[], pages: number, { minutes }: DemoReader, { hour, format }: Track, isMain: boolean, chance: SeededRandom,
): DemoSession[] {
  const weights = days.map(day => chance.between(0.6, 1.3) * (weekdayOf(day) > 4 ? 1.5 : 1))
  const whole = weights.reduce((sum, weight) => sum + weight, 0)
  let read = 0
  return days.map((day, index) => {
    const startPage = Math.round(pages * read / whole)
    read += weights[index] ?? 0
    const endPage = index === days.length - 1 ? pages : Math.round(pages * read / whole)
    const speed = (format === 'audio' ? audioPagesAMinute : pagesAMinute) * chance.between(0.85, 1.15)
    // The main book almost always gets the minimum time.
    const least = isMain && !chance.happens(0.03) ? minutes + chance.whole(0, 6) : 4
    const seconds = Math.round(Math.max(least, (endPage - startPage) / speed) * 60) + chance.whole(0, 50)
    return { day, at: beginning(day, hour, seconds, chance), seconds, startPage, endPage, timed: chance.happens(0.9) }
  })
}

/** Returns a start time near the usual hour, sometimes on a weekend morning, and rarely at night. */
function beginning(day: Day, hour: number, seconds: number, chance: SeededRandom): Date {
  const isFree = weekdayOf(day) > 4
  const usual = isFree && chance.happens(0.4) ? 9.5 : hour > 20 && chance.happens(0.08) ? 22.3 : hour
  const longest = 23.9 - seconds / 3600
  const start = Math.min(longest, usual + chance.between(-0.6, 0.8))
  const at = new Date(`${day}T00:00:00`)
  at.setMinutes(start * 60, chance.whole(0, 59))
  return at
}
