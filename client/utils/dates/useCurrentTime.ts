import { createSharedComposable, useEventListener, useIntervalFn } from '@vueuse/core'
import { shallowRef } from 'vue'
import { msUntilNextPartOfDay } from './days'

const lookEvery = 30_000

/** The time, told anew whenever a part of the day begins (a day too), and when the reader comes back to the app. */
export const useCurrentTime = createSharedComposable(() => {
  const now = shallowRef(new Date())
  const tell = () => { now.value = new Date() }

  // A device that sleeps lets timers stand still: one that waited for the morning would come in the afternoon.
  useIntervalFn(() => {
    const passed = Date.now() - now.value.getTime()
    // The clock may have been put back as well.
    if (passed < 0 || passed >= msUntilNextPartOfDay(now.value)) tell()
  }, lookEvery)
  useEventListener(document, 'visibilitychange', () => { if (!document.hidden) tell() })

  return now
})
