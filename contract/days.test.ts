/*
 * Checks the calendar functions where simple arithmetic goes wrong: leap days, changes of year,
 * clock changes and ISO weeks.
 */
import { expect, test } from 'vitest'
import {
  addDays, addMonths, daysBetween, daysInMonth, isDay, mondayOf, mondayOnOrAfter, weekNumber,
} from './days'

// Europe changed its clocks on 2025-03-30, so the first case crosses a day of 23 hours there.
test.each([
  ['2025-03-29', 2, '2025-03-31'],
  ['2024-02-28', 1, '2024-02-29'],
  ['2025-01-01', -1, '2024-12-31'],
])('%s plus %i days is %s', (day, n, result) => expect(addDays(day, n)).toBe(result))

// The day is dropped first; otherwise 30 November plus 3 months would overflow February into
// March.
test.each([['2025-01', -1, '2024-12'], ['2025-11-30', 3, '2026-02']])(
  '%s plus %i months is %s', (month, n, result) => expect(addMonths(month, n)).toBe(result))

test.each([
  ['2024-02-29', true], ['2025-02-29', false], ['2025-13-01', false], ['2025-1-1', false], ['0000-01-01', false],
])('checks that %s is a valid day: %s', (text, is) => expect(isDay(text)).toBe(is))

test('starts weeks on Monday and numbers them by their Thursday', () => {
  expect(mondayOf('2025-03-09')).toBe('2025-03-03')
  expect(mondayOnOrAfter('2025-03-03')).toBe('2025-03-03')
  expect(mondayOnOrAfter('2025-03-09')).toBe('2025-03-10')
  expect(weekNumber('2024-12-30')).toBe(1)
  // The Thursday of this week is 2026-12-31, day 365, and 365 / 7 rounds up to 53.
  expect(weekNumber('2027-01-03')).toBe(53)
  expect(daysBetween('2025-03-29', '2025-03-31')).toBe(2)
  expect(daysInMonth('2024-02')).toBe(29)
})
