// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { goalYear } from '@/utils/reading/goals'
import { useOnboardingStore } from './draft'

const plan = `GET /goals/plan?year=${goalYear()}&today=${dayKey()}`
/**
 * What `validDraft` returns when neither the account nor the device has a usable answer.
 */
const defaultDraft = { genres: [], booksPerYear: 24, dailyMinutes: 20, reminderEnabled: true, reminderTime: '20:30' }

/**
 * The store reads the device's answers during its setup, so they must be stored before a fresh
 * Pinia creates it.
 */
function draftFrom(stored: string) {
  localStorage.setItem('ruvo.onboarding', stored)
  setActivePinia(createPinia())
  return useOnboardingStore()
}

// Each answer is checked by itself, so an invalid one doesn't cost the reader the others. In the
// last case, 7 is dropped, the genres take the order of the contract's list, 0 books become 1, and
// 9000 minutes become 180.
test.each([
  ['invalid JSON', '{"booksPerYear": 3', defaultDraft],
  ['a list without answers', '[null]', defaultDraft],
  ['a single answer', '{"booksPerYear": 30}', { ...defaultDraft, booksPerYear: 30 }],
  ['answers of the wrong type', '{"genres": "crime", "booksPerYear": "9", "dailyMinutes": null, "reminderEnabled": 1, "reminderTime": "25:00"}', defaultDraft],
  ['answers out of range', '{"genres": ["poetry", 7, "crime"], "booksPerYear": 0, "dailyMinutes": 9000}',
    { ...defaultDraft, genres: ['crime', 'poetry'], booksPerYear: 1, dailyMinutes: 180 }],
])('restores a valid draft from %s', (_, stored, draft) => {
  expect(draftFrom(stored).draft).toEqual(draft)
})

const storedAnswers = () => JSON.parse(localStorage.getItem('ruvo.onboarding') ?? 'null')

/**
 * Sets the reader directly, without a request. Settings that a test leaves out are undefined, and
 * the draft then falls back to defaults.
 */
function signIn(settings: object, id = 'mara') {
  useAuthStore().me = { id, settings } as CurrentUser
}

test('keeps answers on the device until the account has received all of them', async () => {
  const onboarding = draftFrom('{"genres": ["crime"], "booksPerYear": 30}')
  signIn({})
  // `PUT /me/goals` has no prepared answer, so that the test can decide the outcome of each
  // attempt.
  const server = fakeServer({ 'PATCH /me/settings': {}, 'GET /me': { id: 'mara', settings: {} }, [plan]: { booksPerYear: null } })
  const sending = onboarding.sendAnswers()
  server.call('PUT /me/goals').dropConnection()
  await expect(sending).rejects.toMatchObject({ code: 'offline' })
  // The genres were saved by the settings request, so only the goal stays stored, now tied to the
  // reader.
  expect(storedAnswers()).toMatchObject({ booksPerYear: 30, readerId: 'mara' })

  for (const newAnswers of [{ booksPerYear: 31 }, null]) {
    const sending = onboarding.sendAnswers()
    // Answers with a `before` were sent earlier, so the store first fetches the account's current
    // values. The goal request starts only after that.
    await flushPromises()
    // Changes the goal from 30 to 31 while 30 is on its way. The 31 must survive the success of
    // that request, and `update` removes the goal from `before`, which leaves it empty. The second
    // round sends 31 and clears the storage.
    if (newAnswers) onboarding.update(newAnswers)
    server.call('PUT /me/goals').answer()
    await sending
    expect(storedAnswers()).toEqual(newAnswers && { ...newAnswers, readerId: 'mara', before: {} })
  }
  expect(server.names().filter(name => !name.startsWith('GET')), 'saved answers aren\'t sent again, since the account may have newer ones').toEqual(
    ['PATCH /me/settings', 'PUT /me/goals', 'PUT /me/goals', 'PUT /me/goals'])
})

test('discards answers that the server rejects', async () => {
  const onboarding = draftFrom('{"booksPerYear": 30}')
  signIn({})
  const server = fakeServer()
  const sending = onboarding.sendAnswers()
  server.call('PUT /me/goals').refuse('invalid_goal')
  await expect(sending).rejects.toMatchObject({ code: 'invalid_goal' })
  // Only failures that will be retried keep an answer. Keeping a rejected one would make each
  // later attempt fail again.
  expect(storedAnswers()).toBeNull()
})

test('offers unsent answers only to the account to which they belong', async () => {
  const onboarding = draftFrom('{"booksPerYear": 30, "readerId": "mara"}')
  // Answers of another reader are hidden, not deleted, so they reappear once Mara signs in below.
  expect([onboarding.draft, onboarding.hasUnsentAnswers]).toEqual([defaultDraft, false])
  signIn({}, 'jonas')
  expect([onboarding.draft, onboarding.hasUnsentAnswers]).toEqual([defaultDraft, false])
  signIn({})
  expect(onboarding.hasUnsentAnswers).toBe(true)
})

test('keeps unsent answers if the reader has been signed out', async () => {
  // The `before` makes `sendAnswers` ask for the account's current values first, and that is the
  // request refused here.
  const unsentAnswers = { booksPerYear: 30, readerId: 'mara', before: { booksPerYear: null } }
  const onboarding = draftFrom(JSON.stringify(unsentAnswers))
  signIn({})
  const server = fakeServer({ [plan]: { booksPerYear: null } })
  const sending = onboarding.sendAnswers()
  await flushPromises()
  server.call('GET /me').refuse('unauthorized', 401)
  // Resolves without an error: with no reader, the answers no longer count as pending, so nothing
  // is compared, sent or removed.
  await sending
  expect([useAuthStore().signedIn, storedAnswers()]).toEqual([false, unsentAnswers])
})

test('keeps the answers of an account that its reader doesn\'t change', async () => {
  const onboarding = draftFrom('{"genres": ["horror"], "booksPerYear": 24}')
  signIn({ favouriteGenres: ['crime', 'poetry'], dailyGoalMinutes: 45 })
  // The stored answers have no `readerId`, so they count as a guest's, and the account's genres
  // win over them.
  onboarding.preferAccountAnswers()
  expect(onboarding.draft).toMatchObject({ genres: ['crime', 'poetry'], dailyMinutes: 45 })

  const server = fakeServer({ 'PATCH /me/settings': {} })
  onboarding.update({ reminderEnabled: false })
  await onboarding.sendAnswers()
  expect(server.names(), 'the goal isn\'t loaded, so it isn\'t sent').toEqual(['PATCH /me/settings'])
  // Only the reminder was changed, but the request carries all four settings. The others must come
  // from the account, or it would lose its genres.
  expect(server.calls[0]?.body).toMatchObject({ favouriteGenres: ['crime', 'poetry'], reminderEnabled: false })
})

test('discards a guest\'s answers from another tab after signing in to an existing account', () => {
  const onboarding = draftFrom('null')
  // Stored after the store was created, so `preferAccountAnswers` finds these answers only by
  // reading the storage again.
  localStorage.setItem('ruvo.onboarding', '{"genres": ["horror"]}')
  signIn({ onboarded: true })
  onboarding.preferAccountAnswers()
  expect(storedAnswers()).toBeNull()
})

test('doesn\'t overwrite newer values of the account with unsent answers', async () => {
  // Both answers are outdated by the time they are sent: the account's genres go from none to
  // horror, and its goal from 24 to 12. Each differs from its value in `before`, so both are
  // dropped.
  const onboarding = draftFrom(JSON.stringify({
    genres: ['crime'], booksPerYear: 30, readerId: 'mara', before: { genres: [], booksPerYear: 24 },
  }))
  signIn({ favouriteGenres: [] })
  const server = fakeServer({
    [plan]: { booksPerYear: 24 }, 'GET /me': { id: 'mara', settings: { favouriteGenres: ['horror'] } },
    'PATCH /me/settings': {}, 'PUT /me/goals': {},
  })
  await onboarding.loadGoal()
  // The goal of 24 is already loaded. `dropOutdatedAnswers` must reset it, or `loadGoal` would
  // return early and miss the 12.
  server.rules[plan] = { booksPerYear: 12 }
  // This answer has no value in `before`, so it counts as unchanged in the account and is sent.
  onboarding.update({ reminderEnabled: false })
  await onboarding.sendAnswers()
  expect(server.calls.filter(({ body }) => body)).toMatchObject([
    { name: 'PATCH /me/settings', body: { favouriteGenres: ['horror'], reminderEnabled: false } },
  ])
  expect(onboarding.draft).toMatchObject({ genres: ['horror'], booksPerYear: 12 })
})
