// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { fakeServer } from '@/testing/fakeServer'
import { syncDeviceTimeZone } from './syncDeviceTimeZone'

test('sends the time zone after signing in, and again only if it has changed', async () => {
  setActivePinia(createPinia())
  const server = fakeServer({ 'PUT /me/time-zone': undefined })
  const zone = vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions')
  // Replaces the method on the prototype, so that formatters the plugin creates later report this
  // zone too.
  const moveTo = (timeZone: string) => zone.mockReturnValue({ timeZone } as Intl.ResolvedDateTimeFormatOptions)
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
  const sentTimeZones = () => server.calls.map(({ body }) => (body as { timeZone: string }).timeZone)

  moveTo('America/Los_Angeles')
  syncDeviceTimeZone()
  // Nothing has been sent yet, so the listener stops at the empty lastSent.
  comeBack()
  expect(sentTimeZones()).toEqual([])
  useAuthStore().me = { id: 'mara' } as CurrentUser
  await nextTick()
  // The zone still equals the one sent at sign-in, so this return adds no request.
  comeBack()
  expect(sentTimeZones()).toEqual(['America/Los_Angeles'])
  moveTo('Asia/Tokyo')
  comeBack()
  // The plugin remembers the new zone before the server answers, so even an immediate second
  // return sends nothing.
  comeBack()
  expect(sentTimeZones()).toEqual(['America/Los_Angeles', 'Asia/Tokyo'])
})
