import { expect, test } from 'vitest'
import { booksAhead, forecast } from './goals'
import { genreOrder, shares } from './shares'

test.each([
  ['what rounding loses goes to the largest remainders', { crime: 1, romance: 1, other: 1 }, { romance: 34, crime: 33, other: 33 }],
  ['a third and a sixth', { other: 4, crime: 1, horror: 1 }, { other: 67, crime: 17, horror: 16 }],
  ['all in one', { poetry: 3 }, { poetry: 100 }],
  ['nothing', {}, {}],
])('percents sum to 100: %s', (_, counts, percents) => {
  const result = shares(new Map(Object.entries(counts)), genreOrder as readonly string[])
  expect(result.map(({ key, percent }) => [key, percent])).toEqual(Object.entries(percents))
})

test.each([
  ['the running year', 2025, '2025-07-01', 10, 18, 47],
  ['its last day', 2025, '2025-12-31', 30, 18, 30],
  ['a year to come', 2026, '2025-12-31', 0, 9, 37],
  ['a past year', 2024, '2025-07-01', 22, 18, 22],
])('forecast for %s', (_, year, today, finished, lately, expected) => {
  expect(forecast(year, today, finished, lately)).toBe(expected)
})

test.each([
  [24, '2025-07-02', 13, 1], [24, '2025-07-02', 10, -2], [null, '2025-07-02', 5, 0], [12, '2026-03-01', 12, 0],
])('with a goal of %s on %s after %i books: %i ahead', (goal, today, finished, ahead) => {
  expect(booksAhead(goal, 2025, today, finished)).toBe(ahead)
})
