import { createSharedComposable, useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { changedElsewhere } from '@/stores/channel'
import { useUiStore } from '@/stores/ui'
import { msUntilNextPartOfDay } from '@/utils/dates/days'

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

/**
 * Loads anew what a page shows: it may lie open over midnight, and for days, while its reader has no connection, or
 * reads on with another device, be it in the other hand.
 */
export function useKeptFresh(load: () => unknown) {
  const ui = useUiStore()
  async function refresh() {
    try {
      await load()
    } catch (error) {
      ui.refreshError(error)
    }
  }
  const changes = ref(0)
  changedElsewhere.on(() => { changes.value++ })
  // Whoever comes back gives several reasons at once.
  watch([useDayTime(), () => ui.online, changes], () => { if (ui.online) void refresh() })
}
