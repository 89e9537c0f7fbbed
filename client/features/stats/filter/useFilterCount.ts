import { useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import type { RequestPath } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { logUnexpectedError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useStatsStore } from '@/stores/stats'
import type { StatsFilter } from '@/utils/stats/filter'
import { statsUrls } from '../statsUrls'

const quietTime = 250

/** Number of books that match a filter while it is edited. Null while unknown. */
export function useFilterCount(filter: () => StatsFilter) {
  const stats = useStatsStore()
  const count = ref<number | null>(null)
  const startCall = latestOnly()
  const { start } = useTimeoutFn(loadCount, quietTime, { immediate: false })

  async function loadCount(question: RequestPath<{ books: number }>, isNewest: () => boolean) {
    try {
      const { books } = await stats.get(question, true)
      if (isNewest()) count.value = books
    } catch (error) {
      logUnexpectedError(error)
      if (isNewest()) count.value = null
    }
  }

  watch(() => statsUrls.count(filter()), question => {
    count.value = stats.cached(question)?.books ?? count.value
    start(question, startCall())
  }, { immediate: true })

  useAutoRefetch(() => loadCount(statsUrls.count(filter()), startCall()))

  return count
}
