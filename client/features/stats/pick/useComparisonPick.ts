import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { serverRecord } from '@/stores/serverRecord'
import { useStatsStore } from '@/stores/stats'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { compareSpec } from '@/utils/stats/comparison'
import { statsUrls } from '../statsUrls'
import { useStatsLoader } from '../useStatsLoader'

/** Choice of what to compare with a year of the reader. */
export function useComparisonPick() {
  const { pick } = storeToRefs(useStatsStore())
  const now = useCurrentTime()
  const thisYear = computed(() => now.value.getFullYear())
  const year = computed(() => pick.value.year ?? thisYear.value)

  const { data: stats } = useStatsLoader(() => statsUrls.all({}))
  function booksIn(year: number): number | null {
    if (!stats.value) return null
    return stats.value.perYear.find(entry => entry.year === year)?.books ?? 0
  }
  const years = computed(() => {
    const yearsWithBooks = stats.value?.perYear.map(entry => entry.year) ?? []
    return [...new Set([thisYear.value, ...yearsWithBooks])].sort((a, b) => b - a)
  })

  const { value: loadedFriends, failed, load } = serverRecord(() => call('GET /social/friends'))
  load().catch(ignoreApiError)
  const friends = computed(() => loadedFriends.value ?? [])
  const areFriendsLoaded = computed(() => !!loadedFriends.value || failed.value)
  const friend = computed(() => friends.value.find(({ person }) => person.username === pick.value.friend)?.person)

  const sides = computed(() => {
    const b = compareSpec(pick.value.choice, year.value, pick.value, pick.value.friend)
    return b && { a: `year:${year.value}`, b }
  })

  return { pick, thisYear, year, years, booksIn, friends, areFriendsLoaded, friend, sides }
}
