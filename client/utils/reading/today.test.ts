/*
 * Checks how minutes are added to a loaded day, and how the day, its week and its year are carried
 * over to a later date. The functions return new objects, so tests can share the two sample days.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { HomeData } from '@contract/records'
import { rollOverHome, rollOverToday, addMinutesRead } from './today'

const today = {
  date: '2025-03-03', minutes: 18, goalMinutes: 30, minutesLeft: 2, stampMinutes: 20, stamped: false, currentStreak: 4,
}
const stamped = { ...today, minutes: 20, minutesLeft: 0, stamped: true, currentStreak: 5 }

afterEach(() => { vi.useRealTimers() })

// The stamp depends on `stampMinutes` and not on the goal: 18 + 3 minutes pass the 20 needed,
// though the goal is 30. Once the day is stamped, more minutes leave the streak at 5.
test.each([
  ['enough minutes', today, 3, { minutes: 21, minutesLeft: 0, stamped: true, currentStreak: 5 }],
  ['too few minutes', today, 1, { minutes: 19, minutesLeft: 1, stamped: false, currentStreak: 4 }],
  ['more minutes after the stamp', stamped, 30, { minutes: 50, minutesLeft: 0, stamped: true, currentStreak: 5 }],
])('minutes earn one stamp a day once they reach its threshold: %s', (_, day, minutes, expected) => {
  expect(addMinutesRead(day, minutes)).toMatchObject(expected)
})

test('starts counting minutes for a new stamp after midnight', () => {
  // `rollOverToday` gets no date below, so it takes the day from this clock. Months count from 0,
  // so 2 is March.
  vi.useFakeTimers({ now: new Date(2025, 2, 4, 0, 10) })
  expect(addMinutesRead(rollOverToday(stamped), 5))
    .toMatchObject({ date: '2025-03-04', minutes: 5, minutesLeft: 15, stamped: false, currentStreak: 5 })
})

test('removes the stamps when a new week begins, but not before', () => {
  const week = [3, 4, 5, 6, 7, 8, 9].map(day => ({ date: `2025-03-0${day}`, state: 'stamp' }))
  const home = { today: stamped, week } as unknown as HomeData
  expect(rollOverHome(home, '2025-03-04')).toMatchObject({ today: { stamped: false }, week })
  const next = rollOverHome(home, '2025-03-11').week
  expect([next.length, next[0], next.some(day => day.state === 'stamp')])
    .toEqual([7, expect.objectContaining({ date: '2025-03-10' }), false])
})

test('resets the year\'s number of books and its goal when a new year begins', () => {
  const home = { today: { ...stamped, date: '2025-12-31' }, week: [], booksReadThisYear: 31, booksGoal: 30 }
  // The years are compared by the first four characters of the dates, so a single day is enough
  // for the reset.
  const on = (day: string) => rollOverHome(home as unknown as HomeData, day)
  expect(on('2025-12-31')).toMatchObject({ booksReadThisYear: 31, booksGoal: 30 })
  expect(on('2026-01-01')).toMatchObject({ booksReadThisYear: 0, booksGoal: null })
})
