/*
 * Checks where the period of a recap starts, how its key is written and which three figures its
 * card shows. The figures are compared as one text, so their order counts too.
 */
import { expect, test } from 'vitest'
import type { RecapDay } from '@contract/records'
import { recapHeadline, recapPeriodKey, recapPeriodStart } from './recap'

test('the recap of a week starts on Monday, and the recap of a month on its first day', () => {
  expect([recapPeriodStart('week', '2025-03-09'), recapPeriodStart('month', '2025-03-18')])
    .toEqual(['2025-03-03', '2025-03-01'])
  expect(recapPeriodKey('2025-03-03', '2025-03-09')).toBe('2025-03-03..2025-03-09')
})

test('a recap shows long times in hours, sessions if no pages were read, and the streak if it is about one day', () => {
  const recap: RecapDay = {
    date: '2025-03-09', from: null, minutes: 119, pages: 0, sessions: 2, daysRead: 1, currentStreak: 8, books: [],
  }
  const figuresOf = (fields: Partial<RecapDay>) =>
    recapHeadline({ ...recap, ...fields }).map(({ key, value }) => `${value} ${key}`).join(', ')
  // Hours begin at 120 minutes, so 119 are still shown as minutes.
  expect(figuresOf({})).toBe('119 minutes, 2 sessions, 8 streak')
  expect(figuresOf({ minutes: 125, pages: 40, from: '2025-03-03', daysRead: 3 })).toBe('2.1 hours, 40 pages, 3 daysRead')
})
