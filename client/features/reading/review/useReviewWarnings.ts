/*
 * Chooses which warning topics to offer while the reader edits the shared draft. A short list is
 * there from the start, and is replaced once the book's common warnings have loaded.
 */
import { computed, ref } from 'vue'
import { warningTopics, type WarningTopic } from '@contract/keys'
import type { Id } from '@contract/records'
import { call } from '@/core/call'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useReviewDraft } from './useReviewDraft'
import { findTopics, firstTopics } from './warningTopics'

/** Offers topics for content warnings: the most common ones, all if the reader asks for them, or search results. */
export function useReviewWarnings(userBookId: Id) {
  const { t } = useTranslate()
  const library = useLibraryStore()
  const { review, draft, isDraftLoading } = useReviewDraft(userBookId)

  const commonTopics = ref(firstTopics())
  const search = ref('')
  const showAll = ref(false)

  // Also used for searching, so a search matches the words that the reader sees in their language.
  const labelOf = (topic: WarningTopic) => t(`warnings.topics.${topic}`)
  const searching = computed(() => search.value.trim() !== '')
  // A search takes precedence over `showAll` and covers the full list. Spaces alone don't count as
  // a search.
  const shownTopics = computed(() => {
    if (searching.value) return findTopics(search.value, labelOf)
    return showAll.value ? warningTopics : commonTopics.value
  })

  // The library's record comes first because it supplies both the rating for the draft and the id
  // of the book itself, which isn't `userBookId`. Errors aren't caught here, so they reach the
  // caller.
  async function loadTopics() {
    const { book, rating } = await library.get(userBookId)
    await review.load(userBookId, rating)
    const { commonWarnings } = await call('GET /books/:id', { params: { id: book.id } })
    commonTopics.value = firstTopics(commonWarnings)
  }
  useAutoRefetch(loadTopics)

  return { review, draft, isDraftLoading, search, searching, showAll, shownTopics, labelOf, loadTopics }
}
