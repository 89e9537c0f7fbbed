/*
 * Exposes the review of one year from the shared store, with a way to load it and a flag for
 * failure.
 */
import { computed, ref } from 'vue'
import { useKeptFresh } from '@/components/composables/useDayTime'
import { useTop5Store } from '@/stores/top5'
import { useUiStore } from '@/stores/ui'

/** What there is to tell of a year. */
export function useYearReview(year: number) {
  const top5 = useTop5Store()
  const ui = useUiStore()
  // Null until the store has a review of this year.
  const review = computed(() => top5.reviews[year] ?? null)
  const failed = ref(false)

  async function load() {
    failed.value = false
    try {
      await top5.loadReview(year)
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  // This refresh bypasses `load`, so it neither sets nor clears `failed`.
  useKeptFresh(() => top5.loadReview(year, true))

  return { review, failed, load }
}
