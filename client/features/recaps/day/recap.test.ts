/*
 * Checks the texts of the recap card, the label of its period and the sizes of its image, without
 * drawing anything. The tests start from one fixture of 12 minutes with a goal of 20, and each
 * changes only the fields it is about.
 */
import { beforeAll, expect, test } from 'vitest'
import type { RecapDay } from '@contract/records'
import { loadFallbackTexts, useTranslate } from '@/i18n'
import { buildRecapCard, periodLabel } from './dayRecapCard'
import { recapLayout } from './drawDayRecap'

// The expected texts are compared literally, so they must be loaded before `cardOf` and
// `periodLabel` translate anything.
beforeAll(loadFallbackTexts)

const book = { title: 'Emma', authors: ['Jane Austen'], coverUrl: null, minutes: 12, pages: 0, finished: false }
const recap: RecapDay = {
  date: '2025-03-12', from: null, minutes: 12, pages: 0, sessions: 1, daysRead: 1, currentStreak: 4, books: [book],
  state: 'none', kind: null, goalMet: false, goalMinutes: 20,
}
const day = { kind: 'today', from: '2025-03-12', today: '2025-03-12' } as const
const cardOf = (fields: Partial<RecapDay> = {}) => buildRecapCard({ ...recap, ...fields }, day, true, useTranslate())

test('the recap of a day shows the minutes left to the goal, and long reading times in hours', () => {
  expect(cardOf()).toMatchObject({ goal: '8 min to your daily goal', stamped: false, headline: { value: '12', name: 'minutes' } })
  // 25 minutes exceed the goal, but `state` and `goalMet` still say that it isn't reached. The
  // card then shows 1 minute, not 20 - 25 = -5.
  expect(cardOf({ minutes: 25 }).goal).toBe('1 min to your daily goal')
  expect(cardOf({ minutes: 150, state: 'stamp' })).toMatchObject({
    goal: 'Daily goal reached', stamped: true, headline: { value: '2.5', name: 'hours' },
  })
})

test.for([
  [{}, '12 min'],
  [{ pages: 30, finished: true }, '12 min · 30 pp. · Finished'],
  [{ minutes: 0, pages: 30 }, '30 pages'],
  [{ minutes: 0, finished: true }, 'Finished'],
] as const)('describes 12 minutes of reading, changed by %j, as "%s"', ([fields, line]) => {
  expect(cardOf({ books: [{ ...book, ...fields }] }).books[0]?.line).toBe(line)
})

test('the recap of a day leaves out private books', () => {
  // The fixture has no `shareable` field, so this also checks that only an explicit `false` hides
  // a book.
  expect(cardOf({ books: [{ ...book, shareable: false }, book] }).books).toHaveLength(1)
})

test('labels a week with its first day and today, or only with today if it begins today', () => {
  const label = (kind: 'week' | 'month', from: string, today: string) => periodLabel({ kind, from, today }, useTranslate())
  expect(label('week', '2025-03-10', '2025-03-12')).toBe('10 Mar – 12 Mar')
  expect(label('week', '2025-03-10', '2025-03-10')).toBe('10 March 2025')
  // Unlike a week, a month that begins today keeps its own label.
  expect(label('month', '2025-03-01', '2025-03-01')).toBe('March 2025')
})

test('shows fewer books in the shorter image formats', () => {
  expect([640, 450, 360].map(height => recapLayout(height, 5).shownBooks)).toEqual([3, 1, 0])
  // The four blocks without books leave so much space that the gap reaches its upper limit.
  expect(recapLayout(640, 0).gap).toBe(30)
})
