/*
 * Combines the stored pick of a year and an opponent with the data needed to offer and resolve it.
 * The pick lives in the statistics store, so its users share it. Years and their book counts come
 * from the unfiltered statistics, friends from their own request. From these follow the two sides
 * to compare.
 */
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

/** Choice of a year, and of what the reader's statistics of that year are compared with. */
export function useComparisonPick() {
  const { pick } = storeToRefs(useStatsStore())
  const { thisYear, years, booksIn } = useYears()
  const year = computed(() => pick.value.year ?? thisYear.value)

  const { value: loadedFriends, failed: hasFriendsFailed, load: loadFriends } = serverRecord(() => call('GET /social/friends'))
  loadFriends().catch(ignoreApiError)
  const friends = computed(() => loadedFriends.value ?? [])
  // A failed request also counts as loaded. Its error is ignored above, so otherwise the wait for
  // friends would not end.
  const areFriendsLoaded = computed(() => !!loadedFriends.value || hasFriendsFailed.value)
  const friendUsername = computed(() => pick.value.friend)
  // Undefined while the list is missing, or if the picked friend is not in it.
  const friend = computed(() => friends.value.find(({ person }) => person.username === friendUsername.value)?.person)

  const sides = computed(() => {
    const { choice, from, to } = pick.value
    const otherSide = compareSpec(choice, year.value, { from, to }, friendUsername.value)
    // Falsy as long as the choice yields no other side. Otherwise the reader's side is, for
    // example, `year:2024`.
    return otherSide && { a: `year:${year.value}`, b: otherSide }
  })

  return { pick, thisYear, year, years, booksIn, friends, areFriendsLoaded, friend, sides }
}

/** Years with finished books and the current year, newest first. */
function useYears() {
  const now = useCurrentTime()
  const thisYear = computed(() => now.value.getFullYear())
  const { data: stats } = useStatsLoader(() => statsUrls.all({}))
  const years = computed(() => {
    const yearsWithBooks = stats.value?.perYear.map(entry => entry.year) ?? []
    // The set removes the current year if it already has books: 2025 with [2023, 2025] gives
    // [2025, 2023].
    return [...new Set([thisYear.value, ...yearsWithBooks])].sort((a, b) => b - a)
  })
  function booksIn(year: number): number | null {
    // Null means that the counts are not known yet, while 0 means a year without finished books.
    if (!stats.value) return null
    return stats.value.perYear.find(entry => entry.year === year)?.books ?? 0
  }
  return { thisYear, years, booksIn }
}
