// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { usePerson } from './usePerson'

// The composable asks for a router during setup but uses it only after blocking, so an empty
// object is enough here.
vi.mock('vue-router', () => ({ useRouter: () => ({}) }))

test('a friend request to a deleted reader removes their profile from the page', async () => {
  setActivePinia(createPinia())
  const profileCall = `GET /social/users/bo?today=${dayKey()}`
  const server = fakeServer({ [profileCall]: { person: { id: 'bo' }, relation: 'none' } })
  let page!: ReturnType<typeof usePerson>
  mount({ setup: () => { page = usePerson('bo') }, render: () => null })
  await flushPromises()
  // Without this rule the second profile request stays open until the test answers it below.
  delete server.rules[profileCall]

  const befriending = page.befriend.run()
  server.call('POST /social/friends').refuse('not_found', 404)
  await flushPromises()
  // The failed friend request makes the page load the profile again, and this 404 is what sets
  // missing.
  server.call(profileCall).refuse('not_found', 404)
  await befriending
  expect(page.missing.value).toBe(true)
})
