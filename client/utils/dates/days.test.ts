/*
 * Checks the date helpers: day keys, calendar pages, parts of the day, texts in several languages
 * and the choice of a range. Dates are mostly built from local parts rather than from UTC texts,
 * so the expected days hold in the time zone of the machine that runs the tests.
 */
import { expect, test } from 'vitest'
import type { Locale } from '@contract/keys'
import type { Day } from '@contract/records'
import { pickRangeDay } from './dateRange'
import { formatDayMonth, formatFullDate, formatLongDate, formatShortDate, formatShortDay, timeAgo } from './dateTexts'
import { calendarCells, dayKey, msUntilNextPartOfDay, parseDayKey, partOfDay } from './days'

test('the day of a date depends on the reader\'s time zone', () => {
  expect(dayKey(new Date(2025, 2, 7, 23, 59))).toBe('2025-03-07')
  expect(dayKey(parseDayKey('2025-03'))).toBe('2025-03-01')
})

test('starts the weeks of a month on Monday', () => {
  const september = calendarCells('2024-09')
  expect(september).toHaveLength(42)
  // 1 September 2024 is a Sunday, the last column of a week that starts on Monday, so six empty
  // cells precede it and the 30th is in cell 35.
  expect([5, 6, 35, 36].map(cell => september[cell])).toEqual([null, '2024-09-01', '2024-09-30', null])
})

test.for([
  [5, 59, 'night', 60_000],
  [6, 0, 'morning', 6 * 3_600_000],
  [17, 59, 'afternoon', 60_000],
  [23, 30, 'evening', 30 * 60_000],
] as const)('%i:%i belongs to the part of the day "%s"', ([hour, minute, part, left]) => {
  const now = new Date(2025, 0, 15, hour, minute)
  expect(partOfDay(now)).toBe(part)
  expect(msUntilNextPartOfDay(now)).toBe(left)
})

test.for<[Locale, string, string, string]>([
  ['en', 'Friday 7 March', '7 Mar', 'Friday, 7 March 2025'],
  ['nl', 'vrijdag 7 maart', '7 mrt', 'Vrijdag 7 maart 2025'],
  ['de', 'Freitag, 7. März', '7. März', 'Freitag, 7. März 2025'],
  ['pt', 'sexta-feira, 7 de março', '7 de mar', 'Sexta-feira, 7 de março de 2025'],
])('formats dates in %s', ([locale, long, short, full]) => {
  const date = new Date(2025, 2, 7)
  expect([formatLongDate(date, locale), formatShortDate(date, locale), formatFullDate('2025-03-07', locale)])
    .toEqual([long, short, full])
})

test.for<[Day, string, string]>([
  ['2025-12-01', '1er décembre', '1er déc'],
  ['2025-12-21', '21 décembre', '21 déc'],
])('uses an ordinal number only for the first day of a month in French: %s', ([day, long, short]) => {
  expect([formatDayMonth(day, 'fr'), formatShortDay(day, 'fr')]).toEqual([long, short])
})

test.for<[string, string]>([
  ['2025-06-30', 'today'],
  ['2025-07-05', 'today'],
  ['2025-06-29', 'yesterday'],
  ['2025-06-17', '13 days ago'],
  ['2025-06-16', '2 weeks ago'],
  ['2025-05-02', '8 weeks ago'],
  ['2025-05-01', '2 months ago'],
])('on 30 June 2025, the day %s is described as "%s"', ([day, text]) => {
  expect(timeAgo(day, 'en', new Date(2025, 5, 30, 0, 5))).toBe(text)
  // Only 15 minutes separate 23:50 on 29 June from this moment, yet the text is "yesterday", as
  // calendar days count and not hours.
  expect(timeAgo(new Date(parseDayKey(day).setHours(23, 50)), 'en', new Date(2025, 5, 30, 0, 5))).toBe(text)
})

test.for([
  ['from', '2025-05-25', '2025-05-25', ''],
  ['from', '2025-05-20', '2025-05-20', '2025-05-20'],
  ['to', '2025-05-01', '2025-05-01', '2025-05-20'],
  ['to', '2025-05-12', '2025-05-10', '2025-05-12'],
] as const)('setting the end "%s" of a range to %s results in %s to %s', ([end, day, from, to]) => {
  const range = { from: '2025-05-10', to: '2025-05-20', active: end }
  expect(pickRangeDay(range, end, day)).toEqual({ from, to, active: 'to' })
})
