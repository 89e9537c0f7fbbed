import { daysBetween } from '@contract/days'
import type { Locale } from '@contract/keys'
import type { Day, Instant, Month } from '@contract/records'
import { capitalizeFirst } from '../texts/capitals'
import { dayKey, parseDayKey } from './days'

const formats = new Map<string, Intl.DateTimeFormat>()

/** Returns a cached format, since creating one is slow. It uses UTC, so it stays valid if the time zone changes. */
function formatFor(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = locale + JSON.stringify(options)
  // The English texts are British, so the dates are, too.
  const region = locale === 'en' ? 'en-GB' : locale
  const format = formats.get(key) ?? new Intl.DateTimeFormat(region, { ...options, timeZone: 'UTC' })
  formats.set(key, format)
  return format
}

const sameDayInUtc = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())

const dateText = (date: Date, locale: string, options: Intl.DateTimeFormatOptions) =>
  withFrenchOrdinal(formatFor(locale, options).format(sameDayInUtc(date)), locale)

const dateParts = (date: Date, locale: string, options: Intl.DateTimeFormatOptions) =>
  formatFor(locale, options).formatToParts(sameDayInUtc(date))

/** In French, the first day of a month is an ordinal number: 1er mars, but 2 mars. */
const withFrenchOrdinal = (text: string, locale: string) => locale === 'fr' ? text.replace(/\b1 (?=\p{L})/u, '1er ') : text

/** Languages without a comma between weekday and date, as in "Friday 7 March". */
const localesWithoutComma: readonly Locale[] = ['nl', 'en']

/** Weekday, day and month. */
export function formatLongDate(date: Date, locale: Locale): string {
  const options = { weekday: 'long', day: 'numeric', month: 'long' } as const
  if (!localesWithoutComma.includes(locale)) return dateText(date, locale, options)
  const parts = dateParts(date, locale, options)
  return (['weekday', 'day', 'month'] as const).map(type => parts.find(part => part.type === type)?.value).join(' ')
}

/** Day and short month, without the full stop that some languages add to the month. */
export function formatShortDate(date: Date, locale: Locale, withYear = false): string {
  const text = dateParts(date, locale, { day: 'numeric', month: 'short', ...(withYear && { year: 'numeric' }) })
    .map(({ type, value }) => type === 'month' ? value.replace(/\.$/, '') : value)
    .join('')
  return withFrenchOrdinal(text, locale)
}

export const formatDayMonth = (day: Day, locale: Locale): string =>
  dateText(parseDayKey(day), locale, { day: 'numeric', month: 'long' })

export const formatDate = (day: Day, locale: Locale): string =>
  dateText(parseDayKey(day), locale, { day: 'numeric', month: 'long', year: 'numeric' })

export const formatMonth = (month: Month, locale: Locale): string =>
  dateText(parseDayKey(month), locale, { month: 'long', year: 'numeric' })

/** Month and year as a heading. */
export const monthTitle = (month: Month, locale: Locale): string =>
  capitalizeFirst(formatMonth(month, locale), locale)

export const formatShortDay = (day: Day, locale: Locale): string => formatShortDate(parseDayKey(day), locale)

/** Weekday and date for the middle of a sentence. Names have a capital only if the language requires it. */
export const fullDateInSentence = (day: Day, locale: Locale): string =>
  dateText(parseDayKey(day), locale, { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })

export const formatFullDate = (day: Day, locale: Locale): string =>
  capitalizeFirst(fullDateInSentence(day, locale), locale)

/** Name of a month, without the full stop of short names. */
export const monthName = (day: Day | Month, locale: Locale, month: 'long' | 'short'): string =>
  dateText(parseDayKey(day), locale, { month }).replace('.', '')

/** Formats a year. Negative numbers are years BC. */
export function formatYear(year: number | null, locale: Locale): string {
  if (!year || year > 0) return String(year ?? '')
  const date = new Date(0)
  date.setUTCFullYear(year + 1) // JavaScript has a year 0, which didn't exist.
  return formatFor(locale, { year: 'numeric', era: 'short' }).format(date)
}

/** Names of the twelve months, starting with January. */
export function monthNames(locale: string, style: 'long' | 'short' | 'narrow'): string[] {
  const format = new Intl.DateTimeFormat(locale, { month: style, timeZone: 'UTC' })
  return Array.from({ length: 12 }, (_, month) => format.format(Date.UTC(2026, month, 15)))
}

/** Short names of the weekdays, starting with Monday. */
export function weekdayNames(locale: string): string[] {
  const format = new Intl.DateTimeFormat(locale, { weekday: 'short', timeZone: 'UTC' })
  const aMonday = Date.UTC(2024, 0, 1)
  return Array.from({ length: 7 }, (_, day) => format.format(aMonday + day * 86_400_000).replace(/\.$/, ''))
}

/** Returns a text such as "yesterday", "5 days ago" or "2 months ago", counted in calendar days. */
export function timeAgo(date: Date | Day | Instant, locale: Locale, now = new Date()): string {
  const days = Math.max(0, daysBetween(localDay(date), dayKey(now)))
  const hasOwnWord = days < 2
  const format = new Intl.RelativeTimeFormat(locale, { numeric: hasOwnWord ? 'auto' : 'always' })
  if (days < 14) return format.format(-days, 'day')
  if (days < 60) return format.format(-Math.floor(days / 7), 'week')
  return format.format(-Math.floor(days / 30), 'month')
}

/** Returns the calendar day of a date. The day of an instant depends on the reader's time zone. */
function localDay(date: Date | Day | Instant): Day {
  if (typeof date === 'string' && date.length === 10) return date
  return dayKey(new Date(date))
}
