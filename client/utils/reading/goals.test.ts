/*
 * Checks goal progress and the limits at which stepping wraps, stops or clears a goal.
 */
import { expect, test } from 'vitest'
import { goalRings, goalYear, stepBooksGoal, stepPagesGoal, stepWithWrap, toggleGenre } from './goals'

test('computes how much of each goal is reached, and changes goals in steps', () => {
  // The week's 150 minutes exceed 7 * 20 = 140, and 2.5 hours round to 3.
  expect(goalRings(30, 20, [60, 0, 90], 6, null)).toEqual({
    minutes: { value: 30, fraction: 1 }, hours: { value: 3, fraction: 1 }, books: { value: 6, fraction: 0 },
  })
  // 25 goes to the next multiple, 30, not to 35.
  expect([stepWithWrap(25, 1, 10, 0, 60), stepWithWrap(60, 1, 10, 0, 60), stepWithWrap(0, -1, 10, 0, 60)])
    .toEqual([30, 0, 60])
  expect([stepBooksGoal(null, 1), stepBooksGoal(1, -1), stepBooksGoal(1000, 1)]).toEqual([24, null, 1000])
  expect([stepPagesGoal(null, -1), stepPagesGoal(25, -1), stepPagesGoal(250, 1)]).toEqual([null, null, 275])
  expect([goalYear(new Date(2025, 10, 30)), goalYear(new Date(2025, 11, 1))]).toEqual([2025, 2026])
  // `western` is dropped because only listed genres are kept.
  expect(toggleGenre(['poetry', 'western', 'crime'], 'fantasy')).toEqual(['fantasy', 'crime', 'poetry'])
})
