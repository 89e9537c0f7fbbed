// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test } from 'vitest'
import { loadFallbackTexts, translator } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { authorBookStatusText, initialsOf, lifeYears } from './authorTexts'
import { useAuthor } from './useAuthor'

beforeAll(loadFallbackTexts)

// The first run of three or four digits counts as the year, so the 16 in 'December 16, 1775' is
// skipped. An unknown death leaves the dash open, but an unknown birth empties the whole line.
test.for([
  ['1947-09-21', null, '1947 –'],
  ['December 16, 1775', '18 July 1817', '1775 – 1817'],
  ['c. 870', 'unknown', '870 –'],
  [null, '1817', ''],
] as const)('the life years of %j to %j are shown as %j', ([born, gone, line]) => {
  expect(lifeYears(born, gone)).toBe(line)
})

test('initials come from the first two parts of a name', () => {
  // Double and leading spaces produce empty parts, which must not count as one of the two.
  expect(['ursula  k. Le Guin', ' Colette ', ''].map(initialsOf)).toEqual(['UK', 'C', ''])
})

// A progress of 0 is shown, but null is not. Progress matters only while reading, and a rating
// only for a read book.
test.for([
  ['read', 4.5, null, 'Read · ★ 4,5'],
  ['read', null, 100, 'Read'],
  ['reading', 4, 0, 'Reading · 0%'],
  ['reading', null, null, 'Reading'],
  ['paused', null, 30, 'Paused'],
  [null, null, null, 'Not on your shelf'],
] as const)('an author\'s book with status %s, rating %s and progress %s is described as "%s"', ([myStatus, myRating, myPercent, text]) => {
  expect(authorBookStatusText({ myStatus, myRating, myPercent }, translator.t, 'nl')).toBe(text)
})

/**
 * The slash in the id checks that it is encoded in the path. The PUT has no rule, so each test
 * decides when and how it is answered.
 */
async function openAuthor(flags = { following: false, notify: false }) {
  setActivePinia(createPinia())
  const server = fakeServer({ 'GET /authors/a%2F1': { id: 'a/1', name: 'Emily Brontë', ...flags } })
  const page = useAuthor('a/1')
  await page.load()
  const shown = () => [page.author.value?.following, page.author.value?.notify]
  const put = () => server.call('PUT /authors/a%2F1/follow')
  return { ...page, shown, put }
}

test('turning on alerts also follows the author, and unfollowing turns alerts off', async () => {
  const { toggleAlerts, toggleFollowing, shown, put } = await openAuthor()
  const alerting = toggleAlerts()
  // The new settings are visible before the server has answered.
  expect(shown()).toEqual([true, true])
  await flushPromises()
  put().answer({ following: true, notify: true })
  await alerting
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['find.author.notifyOnToast'])

  const leaving = toggleFollowing()
  expect(shown()).toEqual([false, false])
  await flushPromises()
  put().refuse('internal', 500)
  await leaving
  // The refusal restores both settings, including the alerts that unfollowing had turned off.
  expect(shown()).toEqual([true, true])
})

test('unfollowing an author succeeds even if an earlier request to turn off alerts fails', async () => {
  const { toggleFollowing, toggleAlerts, shown, put } = await openAuthor({ following: true, notify: true })
  const quiet = toggleAlerts()
  // Starts while the first request is still open, so it builds on the settings shown at that
  // moment: following, without alerts.
  const leaving = toggleFollowing()
  await flushPromises()
  put().refuse('internal', 500)
  await quiet
  // The failure of the first request must not bring back settings that the second has already
  // replaced.
  expect(shown()).toEqual([false, false])
  await flushPromises()
  put().answer({ following: false, notify: false })
  await leaving
  expect(shown()).toEqual([false, false])
})
