// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { changedElsewhere } from '@/stores/channel'
import { useUiStore } from '@/stores/ui'
import { fakeServer, settled } from '@/testing/fakeServer'
import { useClub, type ClubActions } from './useClub'

vi.mock('vue-router', () => ({ useRouter: () => ({}) }))

test('a club stays on show when it can\'t be asked for anew, and is not asked for again once it is closed', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 14), toFake: ['Date'] })
  setActivePinia(createPinia())
  const asked = 'GET /social/clubs/owls?today=2026-03-14'
  const server = fakeServer({ [asked]: { name: 'Owls' } })
  let page!: ClubActions
  mount({ setup: () => { page = useClub('owls') }, render: () => null })
  await settled()
  delete server.rules[asked]

  const refreshes = async (answer: (call: ReturnType<typeof server.call>) => void) => {
    await changedElsewhere.trigger()
    await settled()
    answer(server.call(asked))
    await settled()
    return [page.club.value?.name, page.failed.value, page.gone.value, useUiStore().toasts.length]
  }
  expect(await refreshes(call => call.refuse('internal', 500))).toEqual(['Owls', true, false, 0])
  expect(await refreshes(call => call.refuse('not_found', 404))).toEqual([undefined, true, true, 0])
  const before = server.calls.length
  expect(await refreshes(() => {})).toEqual([undefined, true, true, 0])
  expect(server.calls).toHaveLength(before)
  vi.useRealTimers()
})
