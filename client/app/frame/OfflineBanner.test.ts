// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useUiStore } from '@/stores/ui'
import OfflineBanner from './OfflineBanner.vue'

test('hides the banner only after the connection has been stable for three seconds', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const ui = useUiStore()
  const banner = mount(OfflineBanner)
  const shownAfter = async (online: boolean, ms: number) => {
    ui.online = online
    await vi.advanceTimersByTimeAsync(ms)
    return banner.find('[role=status]').exists()
  }
  expect(await shownAfter(true, 0)).toBe(false)
  // Each round is 4500 ms offline and 500 ms online, so the connection never holds for three
  // seconds, and the banner has to stay through all three short returns.
  for (let time = 0; time < 3; time++) {
    expect(await shownAfter(false, 4500)).toBe(true)
    expect(await shownAfter(true, 500)).toBe(true)
  }
  // The last round left `online` at true, so the connection has held for 3500 ms by this check.
  expect(await shownAfter(true, 3000)).toBe(false)
  vi.useRealTimers()
})
