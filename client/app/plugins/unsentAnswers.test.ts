// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { fakeServer, settled } from '@/testing/fakeServer'
import { unsentAnswers } from './unsentAnswers'

test.each([
  { account: 'a new account', settings: { onboarded: false }, sent: ['PUT /me/goals'] },
  { account: 'an account that has its genres', settings: { favouriteGenres: ['crime'] }, sent: ['PUT /me/goals'] },
  { account: 'one that has taken the steps elsewhere since', settings: { onboarded: true }, sent: [] },
])('of the answers that got lost, $account gets $sent', async ({ settings, sent }) => {
  // The readerId matches the reader who signs in below. The only answer stored is a yearly goal,
  // so just the goals request is expected, even for an account that already has genres.
  localStorage.setItem('ruvo.onboarding', '{"booksPerYear": 30, "readerId": "mara"}')
  setActivePinia(createPinia())
  const server = fakeServer()
  unsentAnswers()
  // The settings of the case come last, so that its genres replace the empty list.
  useAuthStore().me = { id: 'mara', settings: { favouriteGenres: [], ...settings } } as unknown as CurrentUser
  await settled()
  expect(server.names()).toEqual(sent)
})
