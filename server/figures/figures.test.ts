/*
 * Checks the arithmetic behind genre percentages, yearly forecasts and goal progress with tables
 * of fixed dates and counts.
 */
import { expect, test } from 'vitest'
import { booksAhead, forecast } from './pace'
import { genreOrder, sharesFromCounts } from './shares'

// The percentages must add up to 100. Rounding 4, 1 and 1 of 6 separately would give 67 + 17 + 17
// = 101, so one genre gets 16.
test.each([
  ['three equal genres', { crime: 1, romance: 1, other: 1 }, { romance: 34, crime: 33, other: 33 }],
  ['genres with different remainders', { other: 4, crime: 1, horror: 1 }, { other: 67, crime: 17, horror: 16 }],
  ['a single genre', { poetry: 3 }, { poetry: 100 }],
  ['no genres', {}, {}],
])('calculates the percentages of %s', (_, counts, percents) => {
  const result = sharesFromCounts(new Map(Object.entries(counts)), genreOrder as readonly string[])
  // Comparing arrays of entries checks the order of the genres too.
  expect(result.map(({ key, percent }) => [key, percent])).toEqual(Object.entries(percents))
})

// On 1 July, 183 days are left: 10 + 183 × 18 / 90 = 46.6, so 47. A past year keeps its count.
test.each([
  ['the current year', 2025, '2025-07-01', 10, 18, 47],
  ['the current year on its last day', 2025, '2025-12-31', 30, 18, 30],
  ['a future year', 2026, '2025-12-31', 0, 9, 37],
  ['a past year', 2024, '2025-07-01', 22, 18, 22],
])('forecasts the number of books for %s', (_, year, today, finished, finishedRecently, expected) => {
  expect(forecast(year, today, finished, finishedRecently)).toBe(expected)
})

/**
 * Turns `['03-01', 13]` into thirteen copies of `2025-03-01`.
 */
const finishDates = (...counts: [day: string, books: number][]) =>
  counts.flatMap(([day, books]) => Array.from({ length: books }, () => `2025-${day}`))

// By 2 July, 183 of 365 days have passed, so a goal of 24 expects 12 books, and 13 are one ahead.
// After signing up on 1 October, 4 of 92 days expect 12 × 4 / 92 = 0.52, rounded to 1.
test.each<[string, number | null, string, string, string[], number]>([
  ['after half a year', 24, '2020-05-01', '2025-07-02', finishDates(['03-01', 13]), 1],
  ['after half a year at a slower pace', 24, '2020-05-01', '2025-07-02', finishDates(['03-01', 10]), -2],
  ['after the end of the year', 12, '2020-05-01', '2026-03-01', finishDates(['03-01', 12]), 0],
  ['before the year begins', 12, '2020-05-01', '2024-12-20', [], 0],
  ['without a goal', null, '2020-05-01', '2025-07-02', finishDates(['03-01', 5]), 0],
  ['on the day of signing up', 12, '2025-10-01', '2025-10-01', [], 0],
  ['three days after signing up in autumn', 12, '2025-10-01', '2025-10-04', [], -1],
  ['after signing up in the middle of the year', 12, '2025-07-02', '2025-10-01', finishDates(['08-01', 6]), 0],
  ['with books finished before signing up', 12, '2025-07-02', '2025-10-01', finishDates(['02-01', 8], ['08-01', 2]), 0],
  ['with the goal exceeded before signing up', 12, '2025-07-02', '2025-07-02', finishDates(['02-01', 15]), 3],
])('calculates how many books a reader is ahead of the goal %s', (_, goal, joinedOn, today, finishedOn, ahead) => {
  expect(booksAhead({ year: 2025, goal, joinedOn }, today, finishedOn)).toBe(ahead)
})
