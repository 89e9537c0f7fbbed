/*
 * Gives a page the stamp card of a month from the stamps store and requests a fresh one when the
 * month changes. The card is computed from the cache, so a response shows up through the store and
 * not through `load`.
 */
import { computed, watch } from 'vue'
import type { Month } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useStampsStore } from '@/stores/stamps'
import { useUiStore } from '@/stores/ui'
import { addTodaysStamp } from '@/utils/stamps/stampDays'

/** Cached card of a month, including a stamp earned without a connection. */
export function useCachedStampCard(month: () => Month) {
  const stamps = useStampsStore()
  const library = useLibraryStore()
  return computed(() => {
    const cachedCard = stamps.months[month()] ?? null
    return cachedCard && library.home ? addTodaysStamp(library.home.today, cachedCard) : cachedCard
  })
}

/** Card of a month. The cached card is shown until the response arrives. */
export function useStampMonth(month: () => Month) {
  const stamps = useStampsStore()
  const ui = useUiStore()
  const card = useCachedStampCard(month)
  const failed = computed(() => !card.value && !!stamps.monthsFailed[month()])

  async function load(reportError = ui.apiError) {
    // Kept from before the request, because `month()` may give another month by the time it fails.
    const requestedMonth = month()
    const force = true
    await stamps.loadMonth(requestedMonth, force).catch(error => {
      const isStillShown = requestedMonth === month()
      if (isStillShown) reportError(error)
    })
  }
  // The arrow function matters: `watch` passes the new month to its callback, and `load` would
  // take it for `reportError`.
  watch(month, () => load(), { immediate: true })
  useAutoRefetch(() => load(ui.reportErrorQuietly))

  return { card, failed, load }
}
