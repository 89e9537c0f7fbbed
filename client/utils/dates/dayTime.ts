import { createSharedComposable, useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef } from 'vue'
import { msUntilNextPartOfDay } from './days'

/** The time, told anew whenever a part of the day begins (a day too), and when the reader comes back to the app. */
export const useDayTime = createSharedComposable(() => {
  const now = shallowRef(new Date())
  let timer: ReturnType<typeof setTimeout> | undefined

  function tell() {
    now.value = new Date()
    clearTimeout(timer)
    timer = setTimeout(tell, msUntilNextPartOfDay(now.value))
  }

  tell()
  // A device that sleeps lets timers wait.
  useEventListener(document, 'visibilitychange', () => { if (!document.hidden) tell() })
  onScopeDispose(() => clearTimeout(timer))

  return now
})
