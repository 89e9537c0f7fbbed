/*
 * Checks the estimated chapter count with its limits and fallback, and the length of a reading
 * schedule.
 */
import { expect, test } from 'vitest'
import { defaultChapterCount, planEndDate, planWeeks } from './chapters'

test.each([[300, 33], [5, 1], [20_000, 1000], [0, 20], [null, 20]])('estimates the chapters of a book with %s pages as %s', (pages, chapters) => {
  expect(defaultChapterCount(pages)).toBe(chapters)
})

test('plans whole weeks with at least one chapter each', () => {
  // A pace of 0 counts as one chapter a week.
  expect(planWeeks(25, 0)).toBe(25)
  expect(planEndDate('2025-03-03', 3, 3)).toBe('2025-03-09')
  // 30 / 6 gives 5 weeks, and the last day is 34 days after the first.
  expect(planEndDate('2025-03-03', 30, 6)).toBe('2025-04-06')
})
