// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { Achievement } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useBadgesPage } from './useBadgesPage'
import { useBadgeTexts } from './useBadgeTexts'

beforeAll(loadFallbackTexts)
beforeEach(() => setActivePinia(createPinia()))

const level = (key: string, target = 1, earnedAt: string | null = null) =>
  ({ key, target, earnedAt, rare: false, quiet: false })
/**
 * An unearned badge whose target, 1000, is that of its first level. `fields` is spread last, so a
 * test overrides just what it names.
 */
const badge = (fields: Partial<Achievement>): Achievement => ({
  key: 'pages', family: 'pages', icon: 'file', level: 0, levels: [level('pages_1000', 1000), level('pages_5000', 5000)],
  earned: false, earnedAt: null, progress: 0, target: 1000, season: null, seasonYear: null, fact: null, shareable: true,
  new: false, ...fields,
})
/**
 * Month 11 is December, and local noon keeps the day at 20 December in whichever time zone the
 * tests run.
 */
const noon = new Date(2025, 11, 20, 12).toISOString()
const listener = badge({ key: 'audiobook', level: 1, levels: [level('audiobook', 1, noon), level('audiobook_5', 5)] })
const winter = badge({
  key: 'season_winter_2025', season: 'winter', seasonYear: 2025, level: 1, levels: [level('season_winter_2025', 5, noon)],
  earned: true, earnedAt: noon,
})

// The third column says whether the badge is fresh. The two rows with `winter` differ in it: a
// fresh season shows its label, a seen one the day it was earned.
test.each([
  ['large numbers in the format of the language', badge({ progress: 999, target: 5000 }), false, 'Pages', '999 of 5,000'],
  ['that a level is new', listener, true, 'Listener', 'New · Listener'],
  ['that a season is new', winter, true, 'Winter 2025', 'New · Winter 2025'],
  ['the date on which a season was earned', winter, false, 'Winter 2025', '20 December'],
])('the texts of a badge show %s', (_, each, fresh, name, status) => {
  const { nameOf, statusOf } = useBadgeTexts()
  expect([nameOf(each), statusOf(each, fresh)]).toEqual([name, status])
})

async function openPage(path: string) {
  const server = fakeServer()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  // The page reads the query once during setup, so the address has to be in place before mounting.
  await router.push(path)
  let page: ReturnType<typeof useBadgesPage> | undefined
  // The composable needs a component around it for `useRoute` and for `onMounted`, which sends the
  // request returned as `list`.
  mount({ template: '<i />', setup: () => { page = useBadgesPage() } }, { global: { plugins: [router] } })
  return { server, page: page as ReturnType<typeof useBadgesPage>, list: server.call(`GET /achievements?today=${dayKey()}`) }
}

test('all new levels are reported as seen, and their badges stay highlighted if the request fails', async () => {
  const { server, page, list } = await openPage('/?open=audiobook')
  const books = badge({ key: 'books', new: true, levels: ['first_book', 'books_10'].map(key => level(key, 1, noon)) })
  list.answer({ items: [books, { ...listener, new: true }, winter], earned: 3, levels: 4, remaining: 0 })
  await flushPromises()
  expect(page.badgeInSheet.value?.key).toBe('audiobook')

  const seen = server.call('POST /achievements/seen')
  // Both earned levels of `books` are sent, but not the unearned `audiobook_5`, nor the season,
  // which isn't new.
  expect(seen.body).toEqual({ keys: ['first_book', 'books_10', 'audiobook'] })
  seen.dropConnection()
  await flushPromises()
  // `failed` is about loading the list, so a failed report leaves it false and shows up as a toast
  // instead.
  expect([[...page.highlightedKeys.value], page.newestKey.value, page.failed.value]).toEqual([['books', 'audiobook'], 'books', false])
  expect(useUiStore().toasts).toHaveLength(1)
})

test('no badges are reported as seen if none are new', async () => {
  const { server, page, list } = await openPage('/?open=gone')
  list.answer({ items: [winter], earned: 1, levels: 1, remaining: 0 })
  await flushPromises()
  // No badge has the key `gone`, so the sheet stays closed, and the single call is the one that
  // loaded the list.
  expect([page.badgeInSheet.value, server.calls.length]).toEqual([null, 1])
})
