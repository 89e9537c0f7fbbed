import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { DrivenBy, Mood, Pace, Visibility, WarningStrength, WarningTopic } from '@contract/keys'
import type { BookReview, Id } from '@contract/records'
import { maxReplacementLength } from '@contract/reviewLength'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import { serialQueue } from '@/core/serialQueue'
import { emptyReviewDraft, mergeReviewEdits, toggleMoodPick, toggleWarningPick } from '@/utils/reading/reviewDraft'
import { useAuthStore } from '../auth'
import { bookRated, refetchNeeded, readerChanged } from '../events'
import { loadPostedReview } from './loadPostedReview'
import { removeUnsentReview, storeUnsentReview, findUnsentReview } from './unsentReview'

/** The review that is being written. It is kept until the review of another book is opened. */
export const useReviewStore = defineStore('review', () => {
  const auth = useAuthStore()
  const userBookId = ref<Id | null>(null)
  const draft = ref(emptyReviewDraft())
  /** Whether the posted review has been loaded. Until then, nothing may be changed or posted. */
  const loaded = ref(false)
  const saving = ref(false)
  /** The book's rating when it was last copied to the draft. */
  let bookRating: number | null | undefined
  /** The review as it was last posted. */
  const postedReview = shallowRef<BookReview | null>(null)
  const maxTextLength = computed(() => maxReplacementLength(postedReview.value?.text))
  /** Runs refetches and posts one after another, so that no refetch returns a review from before the last post. */
  let enqueue = serialQueue()

  /** Clears the previous book's draft at once, before the new one has loaded. */
  function switchToBook(id: Id | null) {
    if (id === userBookId.value) return
    userBookId.value = id
    draft.value = emptyReviewDraft()
    loaded.value = false
    postedReview.value = null
    bookRating = undefined
  }

  readerChanged.on(() => {
    switchToBook(null)
    saving.value = false
    enqueue = serialQueue()
  })

  /** Opens the review of a book. Omit `rating` if the book's rating isn't known. */
  async function load(id: Id, rating?: number | null): Promise<BookReview> {
    switchToBook(id)
    updateBookRating(rating)
    if (loaded.value) return draft.value

    const response = await loadPostedReview(id)
    const hasOpenedOtherBook = id !== userBookId.value
    const hasEarlierLoadFinished = loaded.value
    if (hasOpenedOtherBook || hasEarlierLoadFinished) return draft.value

    postedReview.value = response
    bookRating ??= response?.rating ?? null
    restoreDraft(id)
    loaded.value = true
    return draft.value
  }

  /** Shows the reader's unposted draft, or else the posted review. */
  function restoreDraft(id: Id) {
    const unsentReview = findUnsentReview(auth.me?.id ?? '', id, postedReview.value)
    const postedDraft = toDraft(postedReview.value)
    draft.value = unsentReview
      ? mergeReviewEdits(unsentReview.draft, toDraft(unsentReview.saved), postedDraft)
      : postedDraft
    // The response's rating may be outdated. A stored draft keeps its own, unless the book's has changed since.
    const isDraftRatingCurrent = unsentReview?.bookRating === bookRating
    updateDraft({ rating: isDraftRatingCurrent ? unsentReview?.draft.rating : bookRating })
  }

  const isOpen = (id: Id | null) => id === userBookId.value && loaded.value

  const startCall = latestOnly()
  // Merge changes from other devices, which the next post would otherwise overwrite.
  refetchNeeded.on(() => {
    // Skip all but the latest of several queued loads.
    const isNewest = startCall()
    return enqueue(async () => { if (isNewest()) await mergeNewerReview() })
  })

  /** Loads the posted review and merges it into the draft. Unposted changes are kept. */
  async function mergeNewerReview() {
    const id = userBookId.value
    if (!id || !loaded.value) return
    const newer = await loadReviewWithRating(id).catch(ignoreApiError)
    if (!newer || !isOpen(id)) return
    const previousDraft = { ...toDraft(postedReview.value), rating: bookRating ?? null }
    const newerDraft = { ...toDraft(newer.postedReview), rating: newer.rating }
    draft.value = mergeReviewEdits(draft.value, previousDraft, newerDraft)
    bookRating = newer.rating
    postedReview.value = newer.postedReview
    void bookRated.trigger({ userBookId: id, rating: newer.rating })
    const hasUnpostedEdits = JSON.stringify(draft.value) !== JSON.stringify(newerDraft)
    if (hasUnpostedEdits) storeDraft()
  }

  /** Replaces the draft's rating if the book's rating has changed since the last visit. */
  function updateBookRating(rating: number | null | undefined) {
    if (rating === undefined) return
    if (rating !== bookRating) updateDraft({ rating })
    bookRating = rating
  }

  const updateDraft = (fields: Partial<BookReview>) => { draft.value = { ...draft.value, ...fields } }

  function change(fields: Partial<BookReview>) {
    updateDraft(fields)
    storeDraft()
  }

  function storeDraft() {
    if (!auth.me || !userBookId.value || !loaded.value) return
    const saved = postedReview.value
    storeUnsentReview(auth.me.id, { userBookId: userBookId.value, draft: draft.value, saved, bookRating })
  }

  const setText = (text: string) => change({ text })
  const setRating = (rating: number | null) => change({ rating })
  const setSpoiler = (spoiler: boolean) => change({ spoiler })
  const toggleMood = (mood: Mood) => change({ moods: toggleMoodPick(draft.value.moods, mood) })
  const setPace = (pace: Pace | null) => change({ pace })
  const setDrivenBy = (drivenBy: DrivenBy | null) => change({ drivenBy })
  const setVisibility = (visibility: Visibility) => change({ visibility })
  const toggleWarning = (topic: WarningTopic) => change({ warnings: toggleWarningPick(draft.value.warnings, topic) })
  const setStrength = (topic: WarningTopic, strength: WarningStrength) => change({
    warnings: draft.value.warnings.map(warning => warning.topic === topic ? { topic, strength } : warning),
  })

  async function save(): Promise<BookReview | undefined> {
    const id = userBookId.value
    const readerId = auth.me?.id
    if (!id || !loaded.value) return
    const draftAtStart = draft.value
    saving.value = true
    try {
      const { response, sentDraft } = await enqueue(() => postMergedDraft(id, draftAtStart))
      if (readerId) removeUnsentReview(readerId, id)
      const isSameBook = id === userBookId.value
      if (isSameBook) confirmDraft(sentDraft, response)
      return response
    } finally {
      saving.value = false
    }
  }

  /** Posts the draft, after merging a newer review that another device may have posted since the last load. */
  async function postMergedDraft(id: Id, draftAtStart: BookReview) {
    await mergeNewerReview()
    const hasOpenedOtherBook = !isOpen(id)
    const sentDraft = hasOpenedOtherBook ? draftAtStart : draft.value
    const response = await call('PUT /library/:id/review', { params: { id }, body: reviewBody(sentDraft) })
    return { response, sentDraft }
  }

  function confirmDraft(sentDraft: BookReview, response: BookReview) {
    bookRating = response.rating
    postedReview.value = response
    const wasEditedMeanwhile = draft.value !== sentDraft
    if (wasEditedMeanwhile) storeDraft()
    else draft.value = toDraft(response)
  }

  return {
    userBookId, draft, maxTextLength, loaded, saving, switchToBook, load, save,
    setText, setRating, setSpoiler, toggleMood, setPace, setDrivenBy, setVisibility, toggleWarning, setStrength,
  }
})

/** Short timeout, because posting a review waits for this request. */
const timeoutMs = 5000

/** Loads the posted review and the book's rating, which a book without a review may have, too. */
async function loadReviewWithRating(id: Id) {
  const postedReview = await loadPostedReview(id, timeoutMs)
  const { rating } = postedReview ?? await call('GET /library/:id', { params: { id }, timeoutMs })
  return { postedReview, rating }
}

const toDraft = (review: BookReview | null): BookReview =>
  ({ ...emptyReviewDraft(), ...review, visibility: review?.visibility ?? 'friends' })

/** Picks the fields that the server accepts, since its responses may contain more. */
const reviewBody = ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings }: BookReview): BookReview =>
  ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings })
