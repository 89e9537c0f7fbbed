import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { withQuery, type QueryValues } from '@/utils/browser/query'
import { isEmptyStatsFilter, parseStatsFilter, statsFilterQuery } from '@/utils/stats/filter'

/** Filter in the URL of the current page. */
export function useStatsFilter() {
  const route = useRoute()
  const filter = computed(() => parseStatsFilter(route.query))
  const active = computed(() => !isEmptyStatsFilter(filter.value))
  const query = computed(() => statsFilterQuery(filter.value))

  /** Adds the filter to a path. */
  const keep = (path: string, extra: QueryValues = {}) => withQuery(path, { ...extra, ...query.value })

  return { filter, active, query, keep }
}
