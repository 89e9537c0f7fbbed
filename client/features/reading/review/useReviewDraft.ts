import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useReviewStore } from '@/stores/review'

/** The draft that the pages of one review share. It waits until it is known what has been saved. */
export function useReviewDraft(userBookId: Id) {
  const review = useReviewStore()
  review.switchToBook(userBookId)
  return { review, draft: computed(() => review.draft), waiting: computed(() => !review.loaded) }
}
