import type { readerSettings, reviews } from '../../server/db/schema'

/** The description of a demo reader. Days, times and pages are calculated from it, backwards from today. */
export interface DemoReader {
  username: string
  name: string
  /** Shown in the list of demo readers to sign in as. */
  about: string
  bio: string
  instagram?: string
  /** Whether `portraits/` has a picture of the reader. */
  portrait?: boolean
  joinedDaysAgo: number
  settings?: Partial<typeof readerSettings.$inferInsert>
  /** Minimum time on a day with reading, except for a few days. */
  minMinutes: number
  /** First and last day of each period without reading, counted back from today. */
  breaks?: [number, number][]
  /** All readings except imported, paused and DNF books. */
  tracks: Track[]
  tbr: string[]
  /** Titles of DNF and paused books, each with the last page that was read. */
  dnf?: Record<string, number>
  paused?: Record<string, number>
  /** Imported books, without dates but with ratings. */
  imported?: string
  reviews?: Record<string, Review>
  /** Custom shelves with the titles of their books, in order. */
  shelves?: Record<string, string[]>
  /** Number of books to finish per year: this year first, then the previous ones. */
  goals?: number[]
}

/** A series of books that are read one after the other. */
export interface Track {
  /** Average on days with reading. */
  pagesPerDay: number
  /** Usual hour of reading. */
  hour: number
  format?: 'audio' | 'ebook'
  /** Number of reading days for which the track pauses after each book. */
  daysBetweenBooks?: number
  /** By default, the track continues until yesterday. */
  endedDaysAgo?: number
  current?: CurrentReading
  /** One book per line with its rating, the latest first: `Persuasion 4.5`. */
  finished?: string
}

export interface CurrentReading {
  title: string
  /** Last page that was read before today. */
  lastPage: number
  /** Page count of the reader's copy, if it differs from that of the work. */
  pageCount?: number
  /** Number of reading days so far. By default it follows from the pace. */
  dayCount?: number
  thisMorning?: { pages: number, minutes: number }
}

export type Review = Partial<typeof reviews.$inferInsert> & { text: string }

/** Parses lines like `Persuasion 4.5`. Books without a rating end with their title or a dash. */
export function parseRatedTitles(lines = ''): { title: string, rating: number | null }[] {
  return lines.split('\n').map(line => line.trim()).filter(Boolean).map(line => {
    const [, title = line, rating] = /^(.*?) ([0-5](?:\.5)?|–)$/.exec(line) ?? []
    const hasRating = rating !== undefined && rating !== '–'
    return { title, rating: hasRating ? Number(rating) : null }
  })
}
