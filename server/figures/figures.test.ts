import { expect, test } from 'vitest'
import { booksAhead, forecast } from './pace'
import { genreOrder, sharesFromCounts } from './shares'

test.each([
  ['what rounding loses goes to the largest remainders', { crime: 1, romance: 1, other: 1 }, { romance: 34, crime: 33, other: 33 }],
  ['a third and a sixth', { other: 4, crime: 1, horror: 1 }, { other: 67, crime: 17, horror: 16 }],
  ['all in one', { poetry: 3 }, { poetry: 100 }],
  ['nothing', {}, {}],
])('percents sum to 100: %s', (_, counts, percents) => {
  const result = sharesFromCounts(new Map(Object.entries(counts)), genreOrder as readonly string[])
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

const finishDates = (...counts: [day: string, books: number][]) =>
  counts.flatMap(([day, books]) => Array.from({ length: books }, () => `2025-${day}`))

test.each<[string, number | null, string, string, string[], number]>([
  ['half a year', 24, '2020-05-01', '2025-07-02', finishDates(['03-01', 13]), 1],
  ['half a year, a little slower', 24, '2020-05-01', '2025-07-02', finishDates(['03-01', 10]), -2],
  ['a year that is over', 12, '2020-05-01', '2026-03-01', finishDates(['03-01', 12]), 0],
  ['a year to come', 12, '2020-05-01', '2024-12-20', [], 0],
  ['no goal', null, '2020-05-01', '2025-07-02', finishDates(['03-01', 5]), 0],
  ['the first day here', 12, '2025-10-01', '2025-10-01', [], 0],
  ['four days here in autumn', 12, '2025-10-01', '2025-10-04', [], -1],
  ['half of what was left', 12, '2025-07-02', '2025-10-01', finishDates(['08-01', 6]), 0],
  ['books from before', 12, '2025-07-02', '2025-10-01', finishDates(['02-01', 8], ['08-01', 2]), 0],
  ['more than the goal from before', 12, '2025-07-02', '2025-07-02', finishDates(['02-01', 15]), 3],
])('ahead of the goal: %s', (_, goal, joinedOn, today, finishedOn, ahead) => {
  expect(booksAhead({ year: 2025, goal, joinedOn }, today, finishedOn)).toBe(ahead)
})
