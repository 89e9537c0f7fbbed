// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeServer } from '@/testing/fakeServer'
import { useNewAccount } from './useNewAccount'

/**
 * Mounts a component because `useNewAccount` needs the router that is injected during setup. The
 * catch-all route accepts whatever page it opens.
 */
function openPage() {
  setActivePinia(createPinia())
  const router = createRouter({
    history: createMemoryHistory(), routes: [{ path: '/:all(.*)', component: { template: '<i />' } }],
  })
  const answers = { 'PATCH /me/settings': {}, 'PUT /me/goals': {} }
  const server = fakeServer(answers)
  const page = { account: undefined as ReturnType<typeof useNewAccount> | undefined }
  mount({ setup: () => { page.account = useNewAccount() }, template: '<i />' }, { global: { plugins: [router] } })
  if (!page.account) throw new Error('There is no page.')
  // The password has 11 characters, enough to pass the check that runs before any request.
  page.account.form.value = { username: 'Mara', email: 'mara@example.com', password: 'ten letters' }
  return { server, router, account: page.account }
}

test('signs in to the new account if the response to its creation was lost', async () => {
  // In the first round, the sign-in works within the same tap. In the second, it is lost too, so
  // the next tap gets `username_taken` and must still remember the earlier lost response.
  for (const needsSecondTap of [false, true]) {
    const { server, router, account } = openPage()
    void account.create()
    server.call('POST /auth/register').dropConnection()
    await flushPromises()
    if (needsSecondTap) {
      server.call('POST /auth/login').dropConnection()
      await flushPromises()
      void account.create()
      server.call('POST /auth/register').refuse('username_taken', 409)
      await flushPromises()
    }
    // The list of genres is needed, though empty: `preferAccountAnswers` reads its length when
    // `onboarded` isn't set.
    server.call('POST /auth/login').answer({ id: 'mara', settings: { favouriteGenres: [] } })
    // After the sign-in, the answers are sent and then the next page opens, so several steps must
    // settle.
    await flushPromises()
    await flushPromises()
    expect([account.errors.value, router.currentRoute.value.path]).toEqual([{}, '/onboarding/import'])
  }
})

test('shows an error if the username belongs to another account', async () => {
  const { server, account } = openPage()
  void account.create()
  server.call('POST /auth/register').refuse('username_taken', 409)
  await flushPromises()
  expect(account.errors.value).toEqual({ username: 'errors.username_taken' })
  // No response was lost, so the name can't come from this form's own attempt, and no sign-in is
  // tried.
  expect(server.names()).toEqual(['POST /auth/register'])
})

test('doesn\'t create a second account if only the next page failed to open', async () => {
  const { server, router, account } = openPage()
  // Returning false cancels the navigation without throwing, so `create` ends normally on the old
  // page. The returned function removes the guard.
  const allowNavigation = router.beforeEach(() => false)
  server.rules['POST /auth/register'] = { id: 'mara', settings: {} }
  await account.create()
  allowNavigation()
  // The reader is signed in by now, so this attempt skips the registration and only repeats the
  // later steps.
  await account.create()
  expect(router.currentRoute.value.path).toBe('/onboarding/import')
  expect(server.names().filter(name => name === 'POST /auth/register')).toHaveLength(1)
})
