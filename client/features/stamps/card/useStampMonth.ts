import { computed, watch } from 'vue'
import type { Month } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useStampsStore } from '@/stores/stamps'
import { useUiStore } from '@/stores/ui'
import { addTodaysStamp } from '@/utils/stamps/stampDays'

/** What is known of a month's card. A stamp that was earned without a connection is on it already. */
export function useCachedStampCard(month: () => Month) {
  const stamps = useStampsStore()
  const library = useLibraryStore()
  return computed(() => {
    const told = stamps.months[month()] ?? null
    return told && library.home ? addTodaysStamp(library.home.today, told) : told
  })
}

/** The card of a month: what is known of it at once, and what the server says as soon as it has. */
export function useStampMonth(month: () => Month) {
  const stamps = useStampsStore()
  const ui = useUiStore()
  const card = useCachedStampCard(month)
  const failed = computed(() => !card.value && !!stamps.monthsFailed[month()])

  async function load(report = ui.apiError) {
    const wanted = month()
    await stamps.loadMonth(wanted, true).catch(error => {
      if (wanted === month()) report(error)
    })
  }
  watch(month, () => load(), { immediate: true })
  useAutoRefetch(() => load(ui.refreshError))

  return { card, failed, load }
}
