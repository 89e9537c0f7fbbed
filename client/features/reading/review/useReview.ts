import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { stricterOf } from '@contract/visibility'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { clampReviewText } from '@/utils/reading/reviewDraft'
import { useReviewDraft } from './useReviewDraft'

/** Loads, edits and posts the review of a book. */
export function useReview(userBookId: Id) {
  const router = useRouter()
  const ui = useUiStore()
  const library = useLibraryStore()
  const { review, draft, waiting } = useReviewDraft(userBookId)

  const book = computed(() => library.books.get(userBookId))
  const audience = serverRecord(() => call('GET /library/:id/review/audience', { params: { id: userBookId } }))
  const visibleTo = computed(() => stricterOf(draft.value.visibility, audience.value.value?.most ?? 'everyone'))
  const atMax = computed(() => clampReviewText(draft.value.text).atMax)

  const loading = ref(false)
  const failed = ref(false)
  async function loadReview(reportError = ui.apiError) {
    loading.value = true
    audience.load().catch(ignoreApiError)
    try {
      const { rating } = await library.get(userBookId)
      await review.load(userBookId, rating)
      failed.value = false
    } catch (error) {
      failed.value = true
      reportError(error)
    } finally {
      loading.value = false
    }
  }

  useAutoRefetch(() => failed.value && loadReview(ui.refreshError))

  const { run: post } = useAction(async () => {
    const savedReview = await review.save()
    if (!savedReview) return
    if (book.value) library.remember({ ...book.value, hasReview: true, rating: savedReview.rating })
    ui.toast('review.posted', 'info')
    return savedReview
  }, { onSuccess: savedReview => savedReview && router.push('/home') })

  return { review, draft, waiting, book, visibleTo, atMax, loading, failed, loadReview, post }
}
