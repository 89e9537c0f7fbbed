import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { seasons } from '@contract/keys'
import { useDayTime } from '@/utils/dates/dayTime'
import { seasonOfMonth } from '@/utils/dates/seasons'

/** The season of today, unless the address asks for another: `?season=winter`. */
export function useSeason() {
  const route = useRoute()
  const now = useDayTime()
  return computed(() => {
    const asked = route.query.season
    return seasons.find(season => season === asked) ?? seasonOfMonth(now.value)
  })
}
