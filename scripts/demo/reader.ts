import type { DrivenBy, Mood, Pace, Visibility } from '@contract/keys'
import type { ReviewWarning } from '@contract/records'
import type { readerSettings } from '../../server/db/schema'

// What is told of a demo reader. The days, hours and pages follow from it, counted back from today.

export interface DemoReader {
  username: string
  name: string
  /** For whoever chooses whom to sign in as. */
  about: string
  bio: string
  instagram?: string
  /** Has a file in `portraits/`. */
  portrait?: boolean
  /** How many days ago the account was made. */
  joined: number
  settings?: Partial<typeof readerSettings.$inferInsert>
  /** Minutes that this reader reads at least, when reading at all. */
  minutes: number
  /** Times without a book: from so many days ago to so many. */
  breaks?: [number, number][]
  /** Every reading but those that the pile, imports and shelves given up hold. */
  tracks: Track[]
  tbr: string[]
  /** Given up or laid aside, with the page reached. */
  dnf?: Record<string, number>
  paused?: Record<string, number>
  /** Books from before, as an import brings them: without a day, with the stars they had there. */
  imported?: string
  reviews?: Record<string, Review>
  /** Own shelves with their titles, in order. */
  shelves?: Record<string, string[]>
  /** Books to finish in a year: this one, the one before, and so on. */
  goals?: number[]
}

/** Books read one after the other. */
export interface Track {
  /** Pages on an ordinary day. */
  pace: number
  /** The hour at which the reader usually sits down. */
  hour: number
  format?: 'audio' | 'ebook'
  /** Days with a book between two of this track. */
  rest?: number
  /** How many days ago the track begins, when it isn't now. */
  since?: number
  now?: NowReading
  /** One a line, the latest first: `Persuasion 4.5`. */
  finished?: string
}

interface NowReading {
  title: string
  page: number
  /** Pages of the reader's own copy, where it has others. */
  copy?: number
  /** Days since the first page; else as many as the pace asks for. */
  days?: number
  /** What was read this morning. */
  today?: { pages: number, minutes: number }
}

export interface Review {
  text: string
  moods?: Mood[]
  pace?: Pace
  drivenBy?: DrivenBy
  warnings?: ReviewWarning[]
  spoiler?: boolean
  visibility?: Visibility
}

/** `Persuasion 4.5` as title and stars; a book without stars ends with its title or with a dash. */
export function parseRatedTitles(lines = ''): { title: string, rating: number | null }[] {
  return lines.split('\n').map(line => line.trim()).filter(Boolean).map(line => {
    const [, title = line, stars] = /^(.*?) ([0-5](?:\.5)?|–)$/.exec(line) ?? []
    return { title, rating: stars && stars !== '–' ? Number(stars) : null }
  })
}
