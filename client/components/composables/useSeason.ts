import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { seasons } from '@contract/keys'
import { seasonOfMonth } from '@/utils/dates/seasons'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'

/** Current season, or the one in the address, such as `?season=winter`. */
export function useSeason() {
  const route = useRoute()
  const now = useCurrentTime()
  return computed(() => {
    const requestedSeason = route.query.season
    return seasons.find(season => season === requestedSeason) ?? seasonOfMonth(now.value)
  })
}
