import { createSharedComposable, useEventListener, useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { msUntilNextPartOfDay } from './days'

const checkIntervalMs = 30_000

/** The current time, updated when a new part of the day begins and when the reader returns to the app. */
export const useCurrentTime = createSharedComposable(() => {
  const now = shallowRef(new Date())
  const update = () => { now.value = new Date() }

  // Check regularly, since timers stop while a device sleeps, and a long timer would fire hours late.
  useIntervalFn(() => {
    const passedMs = Date.now() - now.value.getTime()
    const isClockSetBack = passedMs < 0
    if (isClockSetBack || passedMs >= msUntilNextPartOfDay(now.value)) update()
  }, checkIntervalMs)
  useEventListener(document, 'visibilitychange', () => { if (!document.hidden) update() })

  return now
})
