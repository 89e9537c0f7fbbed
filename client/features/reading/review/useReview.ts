/*
 * Connects the shared review draft to a page that loads, edits and posts it. Loading takes the
 * rating from the library and hands it to the review store, while the widest allowed audience is
 * requested separately. Posting saves through the review store, updates the library's book and
 * then goes home. The draft lives in the store, so the values here are derived from it.
 */
import { computed, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { countCharacters, maxImportedReviewLength } from '@contract/reviewLength'
import { stricterOf } from '@contract/visibility'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useReviewStore } from '@/stores/review'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { clampReviewText } from '@/utils/reading/reviewDraft'
import { formatCount } from '@/utils/texts/numbers'
import { useReviewDraft } from './useReviewDraft'

/** Loads and edits the review of a book. Posting it opens home. */
export function useReview(userBookId: Id) {
  const router = useRouter()
  const ui = useUiStore()
  const { locale } = useTranslate()
  const library = useLibraryStore()
  const { review, draft, isDraftLoading } = useReviewDraft(userBookId)
  const { widestAudience, loading, failed, loadReview } = useLoadReview(userBookId)

  const book = computed(() => library.books.get(userBookId))
  // The draft's own visibility is kept, and this shows what is left of it under the widest
  // audience allowed.
  const visibleTo = computed(() => stricterOf(draft.value.visibility, widestAudience.value))
  const atMax = computed(() => clampReviewText(draft.value.text, review.maxTextLength).atMax)

  // A long draft may hide the text that was added below it.
  watch(() => review.hasUnseenText, hasUnseenText => {
    // Resetting the flag below runs this watcher again, which stops here. The reset also lets a
    // later change be announced. As the watcher is immediate, it reports a flag that was set
    // before the page opened.
    if (!hasUnseenText) return
    ui.toast('review.changedElsewhere', 'info')
    review.hasUnseenText = false
  }, { immediate: true })

  const { run: post } = useAction(async () => {
    // The message for the server's `text_too_long` names the usual limit.
    if (countCharacters(draft.value.text) > maxImportedReviewLength) {
      ui.toast('review.maxHint', 'error', { n: formatCount(maxImportedReviewLength, locale.value) })
      return
    }
    const savedReview = await review.save()
    // Without a saved review the action returns undefined, as it does for a text that is too long.
    // `onSuccess` then doesn't navigate, and the reader stays with the draft.
    if (!savedReview) return
    if (book.value) library.remember({ ...book.value, hasReview: true, rating: savedReview.rating })
    ui.toast('review.posted', 'info')
    return savedReview
  }, { onSuccess: savedReview => savedReview && router.push('/home') })

  return { review, draft, isDraftLoading, book, visibleTo, atMax, loading, failed, loadReview, post }
}

function useLoadReview(userBookId: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()
  const review = useReviewStore()
  const { value: audience, load: loadAudience } = serverRecord(() =>
    call('GET /library/:id/review/audience', { params: { id: userBookId } }))
  // Counts as 'everyone' until the answer is there, or if the request fails, so that it doesn't
  // narrow the draft's visibility.
  const widestAudience = computed(() => audience.value?.most ?? 'everyone')

  const loading = ref(false)
  const failed = ref(false)
  async function loadReview(reportError = ui.apiError) {
    loading.value = true
    // Not awaited, and its errors are ignored: the review can be edited without knowing the
    // audience, so this failure doesn't set `failed`.
    loadAudience().catch(ignoreApiError)
    try {
      // Has to come first, since the review store is given the book's rating.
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
  // Loads again only after a failure, and reports another one quietly because the reader didn't
  // ask for this attempt.
  useAutoRefetch(() => failed.value && loadReview(ui.reportErrorQuietly))

  return { widestAudience, loading, failed, loadReview }
}
