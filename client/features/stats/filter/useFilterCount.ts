/*
 * Keeps a book count in step with a filter that is being edited. A change shows a cached count at
 * once if there is one, and requests a new count after a pause.
 */
import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import type { RequestPath } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { logUnexpectedError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useStatsStore } from '@/stores/stats'
import type { StatsFilter } from '@/utils/stats/filter'
import { statsUrls } from '../statsUrls'

const loadDelayMs = 250

/** Number of books that match a filter while it is edited. Null while unknown. */
export function useFilterCount(filter: () => StatsFilter) {
  const stats = useStatsStore()
  const count = ref<number | null>(null)
  const startCall = latestOnly()
  const { start: loadAfterDelay } = useTimeoutFn(loadCount, loadDelayMs, { immediate: false })

  async function loadCount(path: RequestPath<{ books: number }>, isNewest: () => boolean) {
    const force = true
    try {
      const { books } = await stats.get(path, force)
      if (isNewest()) count.value = books
    } catch (error) {
      logUnexpectedError(error)
      if (isNewest()) count.value = null
    }
  }

  watch(() => statsUrls.count(filter()), path => {
    // Without a cached count, the previous number stays, so the display does not flicker to empty.
    count.value = stats.cached(path)?.books ?? count.value
    // The call is registered before the delay, so an older answer that arrives during the wait is
    // already outdated. Edits at 0 and 100 ms restart the timer and lead to one request at 350 ms.
    const isNewest = startCall()
    loadAfterDelay(path, isNewest)
  }, { immediate: true })

  useAutoRefetch(() => loadCount(statsUrls.count(filter()), startCall()))

  return count
}
