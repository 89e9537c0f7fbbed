/*
 * Loads the book, the privacy of the shelves and the posted review together, and decides whether
 * the book may be shared before it publishes any of them. The picture's content is then derived
 * from the loaded data and the two switches for stars and quote, so turning a switch needs no
 * request.
 */
import { computed, getCurrentScope, ref, shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { BookReview, Id, UserBook } from '@contract/records'
import { isForOthers } from '@contract/visibility'
import { canShareFinished, quoteExcerpt, shelfVisibilities } from '@/components/share/finishedBook'
import { call } from '@/core/call'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { loadPostedReview } from '@/stores/review/loadPostedReview'
import { useUiStore } from '@/stores/ui'
import { finishedCard } from './finishedCard'

/** Prepares the picture of a finished book. If the privacy of its shelf forbids sharing, redirects to the book. */
export function useShareFinishedBook(userBookId: Id) {
  const { t, locale } = useTranslate()
  const { query } = useRoute()
  const router = useRouter()
  const library = useLibraryStore()

  const book = shallowRef<UserBook>()
  const review = shallowRef<BookReview | null>(null)
  const showStars = ref(true)
  const showQuote = ref(true)

  // Doesn't depend on `showQuote`, so the quote stays known while the reader hides it.
  const quote = computed(() => review.value && quoteExcerpt(review.value.text, review.value.spoiler))
  const card = computed(() => {
    const choices = { stars: showStars.value, quote: showQuote.value ? quote.value : null }
    return book.value && finishedCard(book.value, choices, t, locale.value)
  })

  // Taken during setup, because the current scope can't be found after an `await`. Once the page
  // is left the scope is inactive, and a late answer no longer redirects the reader.
  const page = getCurrentScope()
  async function loadCard() {
    try {
      const [loadedBook, privacy, postedReview] = await Promise.all([
        library.refetch(userBookId),
        call('GET /privacy/shelves'),
        loadPostedReview(userBookId),
      ])
      // A parameter that is repeated in the URL arrives as an array, and counts as no shelf here.
      const shelf = typeof query.tab === 'string' ? query.tab : null
      const visibilities = shelfVisibilities(privacy, loadedBook.status, shelf)
      if (!canShareFinished(loadedBook, visibilities)) {
        if (page?.active) await router.replace(`/book/${loadedBook.book.id}`)
        return
      }
      // The quote starts out hidden if the review isn't visible to others. The reader can still
      // switch it on.
      showQuote.value = !!postedReview && isForOthers(postedReview.visibility)
      review.value = postedReview
      book.value = loadedBook
    } catch (error) {
      useUiStore().apiError(error)
    }
  }

  // Does nothing once the book is there, since another load would reset the reader's choice about
  // the quote.
  useAutoRefetch(() => book.value || loadCard())

  return { book, quote, card, showStars, showQuote, loadCard }
}
