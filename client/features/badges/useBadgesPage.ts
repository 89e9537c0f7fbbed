/*
 * Feeds the page with badges from a single list that is loaded on mount. When a list arrives, its
 * new badges are added to the highlighted keys and their earned levels are reported to the server,
 * while the first list also opens the badge named in the address. Filtering and the choice of the
 * newest badge happen on the client, so they need no further request.
 */
import { whenever } from '@vueuse/core'
import { computed, onMounted, ref, shallowRef } from 'vue'
import { useRoute } from 'vue-router'
import type { Achievement } from '@contract/records'
import { call } from '@/core/call'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { filterBadges, newestFreshBadge, type BadgeFilter } from '@/utils/badges/badges'
import { firstQueryValue } from '@/utils/browser/query'
import { dayKey } from '@/utils/dates/days'

/** Loads all badges. New ones are marked as seen, but stay highlighted during this visit. */
export function useBadgesPage() {
  const ui = useUiStore()
  // Taken once at setup, so later changes of the address don't reach `showBadgeInAddress`.
  const { query } = useRoute()
  const { value: list, failed, load } = serverRecord(() => call('GET /achievements', { query: { today: dayKey() } }))

  const filter = ref<BadgeFilter>('all')
  const badgeInSheet = shallowRef<Achievement | null>(null)
  const badges = computed(() => list.value?.items ?? [])
  const shownBadges = computed(() => filterBadges(badges.value, filter.value))
  const highlightedKeys = ref<ReadonlySet<string>>(new Set())
  const newestKey = computed(() => newestFreshBadge(badges.value, highlightedKeys.value))

  onMounted(() => load().catch(ui.apiError))
  whenever(list, ({ items }) => {
    const newBadges = items.filter(badge => badge.new)
    highlight(newBadges)
    markAsSeen(newBadges)
  })
  // Runs for the first list only, so that loading again doesn't reopen or swap the sheet.
  whenever(list, showBadgeInAddress, { once: true })

  function highlight(newBadges: Achievement[]) {
    // The union keeps earlier keys when a later list no longer marks their badges as new.
    highlightedKeys.value = new Set([...highlightedKeys.value, ...newBadges.map(({ key }) => key)])
  }

  function markAsSeen(newBadges: Achievement[]) {
    const keys = earnedLevelKeys(newBadges)
    // Without earned levels to report nothing is sent. A failure shows a toast and leaves the
    // highlights alone.
    if (keys.length) call('POST /achievements/seen', { body: { keys } }).catch(ui.apiError)
  }

  function showBadgeInAddress() {
    const keyInAddress = firstQueryValue(query.open)
    badgeInSheet.value = badges.value.find(({ key }) => key === keyInAddress) ?? null
  }

  return { list, failed, filter, shownBadges, highlightedKeys, newestKey, badgeInSheet }
}

/** Returns the keys of all earned levels, since several levels of a new badge may be new. */
const earnedLevelKeys = (badges: readonly Achievement[]): string[] =>
  badges.flatMap(({ levels }) => levels.filter(({ earnedAt }) => earnedAt).map(({ key }) => key))
