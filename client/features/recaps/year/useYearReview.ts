/*
 * Exposes one year's review from the shared store. A failed `load` is reported to the reader,
 * while automatic refreshes force a reload and leave errors to `useAutoRefetch`.
 */
import { computed } from 'vue'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useTop5Store } from '@/stores/top5'
import { useUiStore } from '@/stores/ui'

export function useYearReview(year: number) {
  const top5 = useTop5Store()
  const ui = useUiStore()
  const review = computed(() => top5.reviews[year] ?? null)
  const failed = computed(() => !!top5.reviewsFailed[year])

  const load = () => top5.loadReview(year).catch(ui.apiError)
  useAutoRefetch(() => top5.loadReview(year, true))

  return { review, failed, load }
}
