import { createSharedComposable, useEventListener, useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { msUntilNextPartOfDay } from './days'

const lookEvery = 30_000

/** The current time, updated when a new part of the day begins and when the reader returns to the app. */
export const useCurrentTime = createSharedComposable(() => {
  const now = shallowRef(new Date())
  const update = () => { now.value = new Date() }

  // Check regularly, since timers stop while a device sleeps, and a long one would fire hours late.
  useIntervalFn(() => {
    const passed = Date.now() - now.value.getTime()
    // The device's clock may also have been set back.
    if (passed < 0 || passed >= msUntilNextPartOfDay(now.value)) update()
  }, lookEvery)
  useEventListener(document, 'visibilitychange', () => { if (!document.hidden) update() })

  return now
})
