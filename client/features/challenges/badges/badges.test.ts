// @vitest-environment happy-dom
import { beforeAll, expect, test } from 'vitest'
import type { Achievement } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useBadgeWords } from './useBadgeWords'

beforeAll(loadFallbackTexts)

/**
 * A level counts as unearned unless a time is passed, so the badges below mark earned levels with
 * `noon`.
 */
const level = (key: string, target = 1, earnedAt: string | null = null) =>
  ({ key, target, earnedAt, rare: false, quiet: false })
const badge = (fields: Partial<Achievement>): Achievement => ({
  key: 'pages', family: 'pages', icon: 'file', level: 0, levels: [level('pages_1000', 1000), level('pages_5000', 5000)],
  earned: false, earnedAt: null, progress: 0, target: 1000, season: null, seasonYear: null, fact: null, shareable: true,
  new: false, ...fields,
})
/**
 * Noon in UTC falls on December 20 in every zone from UTC-12 up to just below UTC+12, so a local
 * date still gives the expected "December 20".
 */
const noon = '2025-12-20T12:00:00Z'
/**
 * Its first level has the same key as the badge itself, which is the case that the second row
 * below is about.
 */
const listener = badge({ key: 'audiobook', level: 1, levels: [level('audiobook', 1, noon), level('audiobook_5', 5)] })
const winter = badge({
  key: 'season_winter_2025', season: 'winter', seasonYear: 2025, level: 1, levels: [level('season_winter_2025', 5, noon)],
  earned: true, earnedAt: noon,
})

// The last two rows use the same badge, so only the `fresh` flag can change the status from a date
// to "New".
test.each([
  ['large numbers as the language writes them', badge({ progress: 999, target: 5000 }), false, 'Pages', '999 of 5,000'],
  ['a level that is called like its badge', listener, true, 'Listener', 'New badge'],
  ['a season that is new', winter, true, 'Winter 2025', 'New · Winter 2025'],
  ['a season that was earned', winter, false, 'Winter 2025', 'December 20'],
])('%s', (_, each, fresh, name, status) => {
  const { nameOf, statusOf } = useBadgeWords()
  expect([nameOf(each), statusOf(each, fresh)]).toEqual([name, status])
})
