import { getCurrentInstance, getCurrentScope, ref, watch, type EffectScope } from 'vue'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { changedElsewhere } from './events'
import { useReconnectStore } from './reconnect'
import { useUiStore } from './ui'

/**
 * Loads anew what a page shows: it may lie open over midnight, and for days, while its reader has no connection, or
 * reads on with another device, be it in the other hand. A record made on the page does so by itself.
 */
export function useAutoRefetch(load: () => unknown) {
  const ui = useUiStore()
  const reconnect = useReconnectStore()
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
  watch([useCurrentTime(), () => reconnect.mayRefetch, changes], () => { if (ui.online) void refresh() })
}

/** Does so only for what is made on a page. A store outlives the page that first needs it, and nobody may look. */
export function autoRefetchOnPage(load: () => unknown) {
  const page = getCurrentInstance() as { scope?: EffectScope } | null
  if (page && page.scope === getCurrentScope()) useAutoRefetch(load)
}
