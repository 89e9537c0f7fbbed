import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useReviewStore } from '@/stores/review'

/** Returns the draft that all pages of a review share. `waiting` is true until the saved review is loaded. */
export function useReviewDraft(userBookId: Id) {
  const review = useReviewStore()
  review.switchToBook(userBookId)
  return { review, draft: computed(() => review.draft), waiting: computed(() => !review.loaded) }
}
