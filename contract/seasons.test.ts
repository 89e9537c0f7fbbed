/*
 * Checks `seasonOf` on the first or last day of a season, including a leap day, whose winter
 * counts for the year before.
 */
import { expect, test } from 'vitest'
import { seasonOf } from './seasons'

test.each([
  ['2025-12-01', { season: 'winter', year: 2025, start: '2025-12-01', end: '2026-02-28' }],
  ['2024-02-29', { season: 'winter', year: 2023, start: '2023-12-01', end: '2024-02-29' }],
  ['2025-05-31', { season: 'spring', year: 2025, start: '2025-03-01', end: '2025-05-31' }],
  ['2025-11-30', { season: 'autumn', year: 2025, start: '2025-09-01', end: '2025-11-30' }],
])('returns the season of %s', (day, span) => expect(seasonOf(day)).toEqual(span))
