/*
 * Checks the label of a friend's badge and the age of a friend's news against a fixed morning.
 */
import { beforeAll, expect, test } from 'vitest'
import type { EarnedBadge, FriendLine } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { friendBadgeLabel, friendLineAge } from './friendLines'

beforeAll(loadFallbackTexts)

test('names a friend\'s badge and the number of calendar days since it was earned', () => {
  const badge = { key: 'books_25', family: 'books', levels: 3, level: 2 } as EarnedBadge
  const early = { key: 'early_bird', family: 'early_bird', levels: 3, level: 1 } as EarnedBadge
  const winter = { key: 'season_winter_2025', family: 'season', levels: 1, season: 'winter', seasonYear: 2025 } as EarnedBadge
  expect(friendBadgeLabel(translator.t, badge)).toBe('Books · 25 books')
  // Family and level have the same name here, so it appears once.
  expect(friendBadgeLabel(translator.t, early)).toBe('Early bird')
  expect(friendBadgeLabel(translator.t, winter)).toBe('Winter 2025')

  const morning = new Date(2025, 2, 31, 7)
  const age = (line: Partial<FriendLine>) => friendLineAge(line as FriendLine, morning)
  // Only 7 hours and 10 minutes have passed, but midnight lies between.
  expect(age({ earnedAt: new Date(2025, 2, 30, 23, 50).toISOString() })).toBe(1)
  // A date in the future gives 0 instead of -1, and news without a date counts as today's.
  expect([age({ finishedOn: '2025-03-24' }), age({ finishedOn: '2025-04-01' }), age({})]).toEqual([7, 0, 0])
})
