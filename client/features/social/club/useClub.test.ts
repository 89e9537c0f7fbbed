// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { refetchNeeded } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useClub, type ClubActions } from './useClub'

// `useClub` asks for the router during setup. An empty object is enough, as only leaving a club
// uses it, which no test here does.
vi.mock('vue-router', () => ({ useRouter: () => ({}) }))

const clubCall = 'GET /social/clubs/owls?today=2026-03-14'

/** Opens the page of a club on a fixed day, which the request contains. */
async function openClub() {
  // Months count from 0, so 2 is March, matching the date in `clubCall`. Only `Date` is faked, so
  // real timers keep running for `flushPromises`.
  vi.useFakeTimers({ now: new Date(2026, 2, 14), toFake: ['Date'] })
  setActivePinia(createPinia())
  const server = fakeServer({ [clubCall]: { name: 'Owls' } })
  let page!: ClubActions
  mount({ setup: () => { page = useClub('owls') }, render: () => null })
  await flushPromises()
  return { server, page }
}
afterEach(() => { vi.useRealTimers() })

test('a club stays visible when reloading it fails, unless it no longer exists', async () => {
  const { server, page } = await openClub()
  // The first load was answered by this rule. Without it, each test step decides how the next
  // request ends.
  delete server.rules[clubCall]

  const refreshes = async (answer: (call: ReturnType<typeof server.call>) => void) => {
    await refetchNeeded.trigger()
    await flushPromises()
    answer(server.call(clubCall))
    await flushPromises()
    return [page.club.value?.name, page.failed.value, page.gone.value, useUiStore().toasts.length]
  }
  // A refresh ignores errors other than 404, so the club stays and no toast appears.
  expect(await refreshes(call => call.refuse('internal', 500))).toEqual(['Owls', true, false, 0])
  expect(await refreshes(call => call.refuse('not_found', 404))).toEqual([undefined, true, true, 0])
  const before = server.calls.length
  expect(await refreshes(() => {})).toEqual([undefined, true, true, 0])
  // Once the club is gone, `refreshClub` returns before it sends anything, so the number of calls
  // stays the same.
  expect(server.calls).toHaveLength(before)
})

test('a club that no longer exists disappears from the page when a visitor tries to join it', async () => {
  const { server, page } = await openClub()
  // Not awaited yet, because the action can't finish before the refusal below.
  const joining = page.join.run()
  server.call('POST /social/clubs/owls/join?today=2026-03-14').refuse('not_found', 404)
  await joining
  expect([page.club.value, page.failed.value, useUiStore().toasts.length]).toEqual([null, true, 1])
})
