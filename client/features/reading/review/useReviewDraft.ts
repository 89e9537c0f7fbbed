import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useReviewStore } from '@/stores/review'

/** Returns the draft that all pages of a review share. It is empty until the saved review has loaded. */
export function useReviewDraft(userBookId: Id) {
  const review = useReviewStore()
  review.switchToBook(userBookId)
  return { review, draft: computed(() => review.draft), isDraftLoading: computed(() => !review.loaded) }
}
