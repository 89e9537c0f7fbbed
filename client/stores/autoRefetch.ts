import { getCurrentInstance, getCurrentScope, ref, watch, type EffectScope } from 'vue'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { refetchNeeded } from './events'
import { useReconnectStore } from './reconnect'
import { useUiStore } from './ui'

/**
 * Refetches the data of an open page when a part of the day begins, when the connection or the reader is back, and
 * after changes on other devices. Records that a page creates with `serverRecord()` already do this.
 */
export function useAutoRefetch(load: () => unknown) {
  const ui = useUiStore()
  const reconnect = useReconnectStore()
  async function refresh() {
    try {
      await load()
    } catch (error) {
      ui.reportErrorQuietly(error)
    }
  }
  const latestPartOfDay = useCurrentTime()
  const hasReconnected = () => reconnect.mayRefetch
  const changesElsewhere = ref(0)
  refetchNeeded.on(() => { changesElsewhere.value++ })
  // Use one watcher for all reasons, since several occur at once when the reader comes back.
  const refetchReasons = [latestPartOfDay, hasReconnected, changesElsewhere]
  watch(refetchReasons, () => { if (ui.online) void refresh() })
}

/** Refetches only if called during a page's setup. Stores outlive pages, so their data may not be visible. */
export function autoRefetchOnPage(load: () => unknown) {
  const page = getCurrentInstance() as { scope?: EffectScope } | null
  if (page && page.scope === getCurrentScope()) useAutoRefetch(load)
}
