import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { reportFault } from '@/core/faults'
import { latestCall } from '@/core/latest'
import { useStatsStore } from '@/stores/stats'
import type { StatsFilter } from '@/utils/stats/filter'
import { statsUrls } from '@/utils/stats/urls'

const quietTime = 250

/** How many books a filter leaves while the reader sets it; null while nobody knows. */
export function useFilterCount(filter: () => StatsFilter) {
  const stats = useStatsStore()
  const count = ref<number | null>(null)
  const takeTurn = latestCall()
  const { start } = useTimeoutFn(ask, quietTime, { immediate: false })

  async function ask(path: string, isNewest: () => boolean) {
    try {
      const { books } = await stats.get<{ books: number }>(path, true)
      if (isNewest()) count.value = books
    } catch (error) {
      reportFault(error)
      if (isNewest()) count.value = null
    }
  }

  watch(() => statsUrls.count(filter()), path => {
    count.value = stats.cached<{ books: number }>(path)?.books ?? count.value
    start(path, takeTurn())
  }, { immediate: true })

  return count
}
