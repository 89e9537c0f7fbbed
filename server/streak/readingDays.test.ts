/*
 * Tests the streak rules on `ReadingDays` objects built from plain lists of stamps and rules,
 * without a database or a clock. The day that counts as today is always an argument, so the same
 * stamps can be viewed from different days.
 */
import { expect, test } from 'vitest'
import { addDays } from '@contract/days'
import { ReadingDays, type DayRule } from './readingDays'

/**
 * Dated long before the stamps, so that it applies to all of them.
 */
const rule: DayRule = { day: '2020-01-01', threshold: 'min10', dailyGoalMinutes: 20, freezes: true }
const march = (...days: number[]) => days.map(day => `2025-03-${String(day).padStart(2, '0')}`)
const consecutiveDays = (from: string, length: number) => Array.from({ length }, (_, index) => addDays(from, index))

test('a streak survives two missed days a month, but not a third', () => {
  const days = new ReadingDays(march(3, 4, 7, 9), [rule])
  // A day off keeps the streak but doesn't lengthen it: 5 and 6 March use up both, so 7 March
  // makes 3. Missing 8 March is one too many, and 9 March starts again at 1.
  const statesAndStreaks = [
    ['2025-03-03', 'stamp', 1], ['2025-03-04', 'stamp', 2], ['2025-03-05', 'none', 2], ['2025-03-06', 'none', 2],
    ['2025-03-07', 'stamp', 3], ['2025-03-08', 'none', 3], ['2025-03-09', 'stamp', 1],
  ] as const
  for (const [day, state, streak] of statesAndStreaks) {
    expect([day, days.stateOn(day, day), days.streak(day)]).toEqual([day, state, streak])
  }
  // Seen from 9 March, the missed days are over: 5 and 6 March turn from "none" into "freeze",
  // while 8 March stays "none".
  const laterStates = march(2, 3, 5, 6, 7, 8, 9, 10).map(day => days.stateOn(day, '2025-03-09'))
  expect(laterStates).toEqual(['none', 'stamp', 'freeze', 'freeze', 'stamp', 'none', 'stamp', 'future'])
  expect(new ReadingDays(march(3, 4, 7), [rule]).streak('2025-03-09')).toBe(0)
  expect(days.longestStreak()).toBe(3)
  // A day off is used only once its day has passed, so 5 March itself still shows 2.
  expect(march(4, 5, 6, 7).map(day => days.daysOffLeft(day))).toEqual([2, 2, 1, 0])
})

// In the first case, 30 and 31 March use up March's days off and 1 and 2 April use up April's, so
// the streak survives four missed days.
test.each([
  ['each month has its own days off', ['2025-03-29', '2025-04-03'], [rule], '2025-04-03', 2],
  ['a missed day ends the streak if days off were disabled on that day', march(3, 5, 7), [rule, { ...rule, day: '2025-03-06', freezes: false }], '2025-03-07', 1],
  ['a reader without stamps has no streak', [], [rule], '2025-03-07', 0],
  ['a streak continues across New Year', consecutiveDays('2024-12-30', 5), [rule], '2025-01-03', 5],
  ['the streak of a past day ignores later stamps', march(3, 4, 5, 6), [rule], '2025-03-04', 2],
])('calculates the length of a streak: %s', (_, stamps, rules, today, streak) => {
  expect(new ReadingDays(stamps, rules).streak(today)).toBe(streak)
})

test('a weekly streak needs one stamp a week, and lasts while the current week can still earn one', () => {
  const days = new ReadingDays(['2025-02-20', ...march(9, 10, 22)], [rule])
  // The week from 24 February has no stamp, so counting starts with 9 March, a Sunday. On Sunday
  // 30 March that week can still earn a stamp; on Monday it is lost and the streak drops to 0.
  expect(march(9, 16, 23, 30, 31).map(day => days.weekStreak(day))).toEqual([1, 2, 3, 3, 0])
  expect(days.longestWeekStreak()).toBe(3)
  expect(days.longestWeekStreak('2025-02-01', '2025-02-28')).toBe(1)
})

test('the longest streak of a period counts only the stamps in that period', () => {
  // The 20 days split into 9 in February and 11 in March, so within the period a streak of 12 is
  // never reached.
  const days = new ReadingDays(consecutiveDays('2025-02-20', 20), [rule])
  expect(days.longestStreak('2025-03-01', '2025-05-31')).toBe(11)
  expect(days.streakReachedOn(7, '2025-03-01', '2025-05-31')).toBe('2025-03-07')
  expect(days.streakReachedOn(12, '2025-03-01', '2025-05-31')).toBeNull()
  expect(days.countStamps('2025-02-01', '2025-02-28')).toBe(9)
})
