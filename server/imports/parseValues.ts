import { decodeHTMLStrict } from 'entities'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import { moods, paces, type DrivenBy, type Format, type Mood, type Pace } from '@contract/keys'
import type { Day } from '@contract/records'
import { newShelf } from '@contract/requests/bookcase'
import { day } from '@contract/requests/shared'
import { maxImportedReviewLength } from '@contract/reviewLength'
import { truncateName } from '../books/works'
import { dayMs, now } from '../clock'
import type { ImportedRow } from '../db/schema'

/** Shortens a text, without leaving half an emoji at its end, which the database can't store. */
export const truncate = (text: string, maxLength: number) => text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, '')

export function parseFormat(text: string): Format | null {
  if (!text || /^unknown/i.test(text)) return null
  if (/kindle|nook/i.test(text)) return 'ebook'
  // Some audiobooks are also called digital, so this comes before the other e-books.
  if (/audio|audible|mp3/i.test(text)) return 'audio'
  return /e-?book|digital/i.test(text) ? 'ebook' : 'paper'
}

const maxNames = 50

export function parseNames(text: string): string[] {
  const names = text.split(',', maxNames).map(truncateName)
  return [...new Set(names.filter(Boolean))]
}

const builtInShelves = ['read', 'currently-reading', 'to-read']
const maxShelfNameLength = 60

/** Returns the names of custom shelves, shortened to the length that Ruvo allows. */
export function parseShelves(text: string): string[] {
  return parseNames(text).flatMap(name => {
    const { data: validName } = newShelf.shape.name.safeParse(truncate(name, maxShelfNameLength))
    return validName === undefined || builtInShelves.includes(validName.toLowerCase()) ? [] : validName
  })
}

export function firstIsbn(...numbers: string[]): string | null {
  const isbn = numbers.find(isValidIsbn)
  return isbn === undefined ? null : isbnForms(isbn).isbn13
}

/** Rounds to half stars; 0 means unrated. Some spreadsheets write 4.5 as 4,5 or as a date: 04. Mai */
export function parseRating(text: string): number | null {
  const number = text.replace(/^0?(\d)\. ?Mai$/, '$1.5').replace(',', '.')
  const rating = Math.round(Number(number) * 2) / 2
  return rating >= 0.5 && rating <= 5 ? rating : null
}

/** Parses 2025/03/08, as well as 2025/3/8 and dates with a time from spreadsheets. Future dates are invalid. */
export function parseDay(text: string): Day | null {
  const [, year, ...monthAndDay] = /^(\d{4})[-/](\d\d?)[-/](\d\d?)(?!\d)/.exec(text.trim()) ?? []
  const { data: date } = day.safeParse([year, ...monthAndDay.map(number => number.padStart(2, '0'))].join('-'))
  // The next day may already have begun in the reader's time zone.
  return date && Date.parse(date) - now().getTime() <= dayMs ? date : null
}

/** Returns a reading for each range or date, the earliest first: 2024/12/20-2025/01/04, 2025/03/08 */
export function parseReadings(text: string): ImportedRow['readings'] {
  const readings = text.split(',').map(range => {
    const dates = range.split(rangeSeparator).map(parseDay)
    const isSingleDate = dates.length === 1
    const [startedOn = null, finishedOn = null] = isSingleDate ? [null, ...dates] : dates
    const isReversed = startedOn && finishedOn && startedOn > finishedOn
    return { startedOn: isReversed ? null : startedOn, finishedOn }
  })
  const lastDayOf = ({ startedOn, finishedOn }: ImportedRow['readings'][number]) => finishedOn ?? startedOn ?? ''
  return readings.filter(reading => lastDayOf(reading) !== '').sort((a, b) => lastDayOf(a).localeCompare(lastDayOf(b)))
}

/** The hyphen of a range whose first day is written with slashes: 2024/12/20-2025/01/04 */
const rangeSeparator = /(?<=^[\s\d/]*)-/

export function parseReview(html: string): string {
  const lines = html.replace(/<br\s*\/?>|<\/(p|div|li|blockquote|h\d)>/gi, '\n')
  const text = decodeHTMLStrict(lines.replace(/<\/?[a-z][^<>]*>/gi, '')).trim()
  return [...text].slice(0, maxImportedReviewLength).join('')
}

const maxMoods = 3

/** Returns the first three moods that Ruvo also has. */
export function parseMoods(text: string): Mood[] {
  const names = text.toLowerCase().split(',').map(name => name.replace(/[^a-z]/g, ''))
  const knownMoods = names.flatMap(name => moods.find(mood => mood === name) ?? [])
  return [...new Set(knownMoods)].slice(0, maxMoods)
}

export const parsePace = (text: string): Pace | null => paces.find(pace => text.toLowerCase().startsWith(pace)) ?? null

const drivers: Record<string, DrivenBy> = { character: 'characters', plot: 'story', 'a mix': 'both' }

export const parseDrivenBy = (text: string): DrivenBy | null => drivers[text.toLowerCase()] ?? null

export function parseInteger(text: string, min: number, max: number): number | undefined {
  const number = Number(text)
  return text && Number.isInteger(number) && number >= min && number <= max ? number : undefined
}
