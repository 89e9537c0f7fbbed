// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { refetchNeeded } from '@/stores/events'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { goalYear } from '@/utils/reading/goals'
import { sendOnboardingAnswers } from './sendOnboardingAnswers'

/**
 * `before` holds the account's values from before the answers. An answer is sent only if the
 * server still has the old value, so that newer changes aren't overwritten.
 */
const lost = {
  genres: ['crime'], booksPerYear: 30, readerId: 'mara',
  before: { genres: [], dailyMinutes: 20, reminderEnabled: false, booksPerYear: null },
}
const untouched = { onboarded: true, favouriteGenres: [], dailyGoalMinutes: 20, reminderEnabled: false }

test.each([
  { account: 'an unchanged account', sent: ['PATCH /me/settings', 'PUT /me/goals'] },
  { account: 'an account with newer genres', settings: { favouriteGenres: ['horror'] }, sent: ['PUT /me/goals'] },
  { account: 'an account with a newer goal', goal: 12, sent: ['PATCH /me/settings'] },
])('sends unsaved answers for $account with $sent', async ({ settings, goal = null, sent }) => {
  localStorage.setItem('ruvo.onboarding', JSON.stringify(lost))
  setActivePinia(createPinia())
  const me = { id: 'mara', settings: { ...untouched, ...settings } } as unknown as CurrentUser
  const server = fakeServer({
    'GET /me': me, [`GET /goals/plan?year=${goalYear()}&today=${dayKey()}`]: { booksPerYear: goal },
  })
  sendOnboardingAnswers()
  // The data on the client may be outdated.
  useAuthStore().me = { ...me, settings: { ...me.settings, favouriteGenres: [] } }
  await flushPromises()
  await flushPromises()
  // With newer genres, the client's copy has none while `GET /me` returns 'horror'. A decision
  // based on the client's copy would send `PATCH /me/settings` and fail here. Reads are left out,
  // but the order of the writes counts.
  expect(server.names().filter(name => !name.startsWith('GET'))).toEqual(sent)
})

test('refetches open pages only after some of the delayed answers have been saved', async () => {
  // Only intervals are faked, since they drive the retries, while `flushPromises` needs real
  // scheduling.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => { vi.useRealTimers() })
  localStorage.setItem('ruvo.onboarding', '{"genres": ["crime"], "booksPerYear": 30, "readerId": "mara"}')
  setActivePinia(createPinia())
  const server = fakeServer()
  const refreshPages = vi.fn()
  refetchNeeded.on(refreshPages)
  useAuthStore().me = { id: 'mara', settings: untouched } as unknown as CurrentUser
  sendOnboardingAnswers()
  await flushPromises()
  server.call('PATCH /me/settings').answer({})
  await flushPromises()
  // The goal request is still open, so the try hasn't ended and the pending answers haven't been
  // counted again.
  expect(refreshPages).not.toHaveBeenCalled()
  server.call('PUT /me/goals').refuse('internal', 500)
  await flushPromises()
  // The goal failed, but fewer answers are pending than before because the genres were saved, so
  // one refetch follows.
  expect(refreshPages).toHaveBeenCalledOnce()

  // This is the retry interval of `retryWhenOnline`, so a second try starts for the goal.
  vi.advanceTimersByTime(10_000)
  await flushPromises()
  server.call('GET /me').refuse('internal', 500)
  await flushPromises()
  expect(refreshPages, 'the second try has saved nothing').toHaveBeenCalledOnce()
})
