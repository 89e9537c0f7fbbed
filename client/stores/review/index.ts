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
import { useUiStore } from '../ui'
import { loadPostedReview } from './loadPostedReview'
import { findUnsentReview, removeUnsentReview, storeUnsentReview, type UnsentReview } from './unsentReview'

/** The review that is being written. It is kept until the review of another book is opened. */
export const useReviewStore = defineStore('review', () => {
  const auth = useAuthStore()
  const ui = useUiStore()
  const userBookId = ref<Id | null>(null)
  const draft = shallowRef(emptyReviewDraft())
  /** Whether the posted review has been loaded. Until then, nothing may be changed or posted. */
  const loaded = ref(false)
  const saving = ref(false)
  /** Whether a text from another device was merged into the reader's own. The review page says so, and resets this. */
  const hasUnseenText = ref(false)
  /** Books whose text was merged after "Post" was pressed. The reader must see a merged text before it is posted. */
  const booksMergedSincePress = new Set<Id>()
  const serverState = shallowRef(unknownServerState)
  const maxTextLength = computed(() => maxReplacementLength(serverState.value.saved?.text))
  /** The last draft of each book whose review was open before, since its post may still be pending. */
  const closedDrafts = new Map<Id, BookReview>()
  /** Runs refetches and posts one after another, so that no refetch returns a review from before the last post. */
  let enqueue = serialQueue()

  /** Clears the previous book's draft at once, before the new one has loaded. */
  function switchToBook(id: Id | null) {
    if (id === userBookId.value) return
    if (userBookId.value && loaded.value) closedDrafts.set(userBookId.value, draft.value)
    userBookId.value = id
    draft.value = emptyReviewDraft()
    loaded.value = false
    hasUnseenText.value = false
    serverState.value = unknownServerState
  }

  readerChanged.on(() => {
    switchToBook(null)
    closedDrafts.clear()
    saving.value = false
    enqueue = serialQueue()
  })

  /** Opens the review of a book. Omit `rating` if the book's rating isn't known. */
  async function load(id: Id, rating?: number | null): Promise<BookReview> {
    switchToBook(id)
    updateBookRating(rating)
    if (loaded.value) return draft.value

    const saved = await loadPostedReview(id)
    const hasOpenedOtherBook = id !== userBookId.value
    const hasEarlierLoadFinished = loaded.value
    if (hasOpenedOtherBook || hasEarlierLoadFinished) return draft.value

    // The rating in the loaded review may be outdated, so prefer the one that the caller has passed.
    const bookRating = serverState.value.bookRating ?? saved?.rating ?? null
    serverState.value = { saved, bookRating }
    draft.value = { ...toDraft(saved), rating: bookRating }
    loaded.value = true
    restoreUnpostedEdits(id)
    return draft.value
  }

  function restoreUnpostedEdits(id: Id) {
    const stored = findUnsentReview(auth.me?.id ?? '', id)
    if (!stored) return
    const merged = mergeReviewEdits(stored.draft, toDraft(stored.saved), draft.value, stored.sent)
    hasUnseenText.value = isTextMerged(stored, merged)
    if (hasUnseenText.value) booksMergedSincePress.add(id)
    const hasBookRatingChanged = stored.bookRating !== serverState.value.bookRating
    change({ ...merged, rating: hasBookRatingChanged ? draft.value.rating : stored.draft.rating })
  }

  const isOpen = (id: Id | null) => id === userBookId.value && loaded.value

  const startCall = latestOnly()
  // Merge changes from other devices, which the next post would otherwise overwrite.
  refetchNeeded.on(() => {
    // Skip all but the latest of several queued loads.
    const isNewest = startCall()
    return enqueue(async () => {
      const id = userBookId.value
      if (!isNewest() || !id || !loaded.value) return
      await mergeNewerReview(currentReview(id), refetchTimeoutMs).catch(ignoreApiError)
    })
  })

  const currentReview = (id: Id): UnsentReview => ({ userBookId: id, draft: draft.value, ...serverState.value })

  /** Loads the posted review and merges it into the draft, even if the reader has opened another book meanwhile. */
  async function mergeNewerReview(reviewAtStart: UnsentReview, timeoutMs?: number): Promise<BookReview> {
    const id = reviewAtStart.userBookId
    const newer = await loadReviewWithRating(id, timeoutMs)
    const review = isOpen(id) ? currentReview(id) : reviewAtStart
    const previousDraft = { ...toDraft(review.saved), rating: review.bookRating ?? null }
    const newerDraft = { ...toDraft(newer.postedReview), rating: newer.rating }
    const mergedDraft = mergeReviewEdits(review.draft, previousDraft, newerDraft, review.sent)
    const hasMergedText = isTextMerged(review, mergedDraft)
    if (hasMergedText) booksMergedSincePress.add(id)
    if (!isOpen(id)) return mergedDraft

    if (hasMergedText) hasUnseenText.value = true
    draft.value = mergedDraft
    serverState.value = { saved: newer.postedReview, bookRating: newer.rating }
    void bookRated.trigger({ userBookId: id, rating: newer.rating })
    const hadUnpostedEdits = JSON.stringify(review.draft) !== JSON.stringify(previousDraft)
    if (hadUnpostedEdits) storeDraft()
    return mergedDraft
  }

  /** Replaces the draft's rating if the book's rating has changed since the last visit. */
  function updateBookRating(rating: number | null | undefined) {
    if (rating === undefined) return
    if (rating !== serverState.value.bookRating) updateDraft({ rating })
    serverState.value = { ...serverState.value, bookRating: rating }
  }

  const updateDraft = (fields: Partial<BookReview>) => { draft.value = { ...draft.value, ...fields } }

  function change(fields: Partial<BookReview>) {
    updateDraft(fields)
    storeDraft()
  }

  function storeDraft() {
    if (!auth.me || !userBookId.value || !loaded.value) return
    storeUnsentReview(auth.me.id, currentReview(userBookId.value))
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

  /** Posts the draft. If its text had to be merged with a newer one, shows that instead and returns undefined. */
  async function save(): Promise<BookReview | undefined> {
    const id = userBookId.value
    if (!id || !loaded.value) return
    const reviewAtStart = currentReview(id)
    booksMergedSincePress.delete(id)
    saving.value = true
    try {
      return await enqueue(() => postMergedReview(reviewAtStart))
    } finally {
      saving.value = false
    }
  }

  async function postMergedReview(reviewAtStart: UnsentReview): Promise<BookReview | undefined> {
    const id = reviewAtStart.userBookId
    const sentDraft = await mergeNewerReview(reviewAtStart)
    if (booksMergedSincePress.has(id)) {
      ui.toast('review.changedElsewhere', 'info')
      return
    }

    if (isOpen(id)) serverState.value = { ...serverState.value, sent: sentDraft }
    // Later edits are found by comparing with this draft. If another book was opened before the merge, the sent draft
    // was merged from the one at the press, and lacks all edits since then.
    const draftBeforeLaterEdits = isOpen(id) ? sentDraft : reviewAtStart.draft
    const response = await call('PUT /library/:id/review', { params: { id }, body: reviewBody(sentDraft) })
    if (auth.me) removeUnsentReview(auth.me.id, id)
    if (isOpen(id)) confirmDraft(sentDraft, response)
    else storeLaterEdits(id, draftBeforeLaterEdits, response)
    return response
  }

  /** Keeps edits that were made too late to be posted, before the reader opened another book. */
  function storeLaterEdits(id: Id, draftBeforeLaterEdits: BookReview, response: BookReview) {
    const closedDraft = closedDrafts.get(id)
    if (!auth.me || !closedDraft) return
    const postedDraft = toDraft(response)
    const mergedDraft = mergeReviewEdits(closedDraft, draftBeforeLaterEdits, postedDraft)
    const hasLaterEdits = JSON.stringify(mergedDraft) !== JSON.stringify(postedDraft)
    if (!hasLaterEdits) return
    storeUnsentReview(auth.me.id, { userBookId: id, draft: mergedDraft, saved: response, bookRating: response.rating })
  }

  function confirmDraft(sentDraft: BookReview, response: BookReview) {
    serverState.value = { saved: response, bookRating: response.rating }
    const wasEditedMeanwhile = draft.value !== sentDraft
    if (wasEditedMeanwhile) storeDraft()
    else draft.value = toDraft(response)
  }

  return {
    userBookId, draft, maxTextLength, loaded, saving, hasUnseenText, switchToBook, load, save,
    setText, setRating, setSpoiler, toggleMood, setPace, setDrivenBy, setVisibility, toggleWarning, setStrength,
  }
})

/** The posted review, the book's rating and an unconfirmed draft, as far as this device knows them. */
type ServerState = Pick<UnsentReview, 'saved' | 'bookRating' | 'sent'>
const unknownServerState: ServerState = { saved: null, bookRating: undefined }

/** Short timeout, because posting a review waits for refetches. */
const refetchTimeoutMs = 5000

/** Loads the posted review and the book's rating, which a book without a review may have, too. */
async function loadReviewWithRating(id: Id, timeoutMs?: number) {
  const postedReview = await loadPostedReview(id, timeoutMs)
  const { rating } = postedReview ?? await call('GET /library/:id', { params: { id }, timeoutMs })
  return { postedReview, rating }
}

const toDraft = (review: BookReview | null): BookReview =>
  ({ ...emptyReviewDraft(), ...review, visibility: review?.visibility ?? 'friends' })

/** Whether merging has changed a text that the reader had edited. */
function isTextMerged({ draft, saved }: UnsentReview, mergedDraft: BookReview): boolean {
  const isTextEdited = draft.text !== toDraft(saved).text
  return isTextEdited && mergedDraft.text !== draft.text
}

/** Picks the fields that the server accepts, since its responses may contain more. */
const reviewBody = ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings }: BookReview): BookReview =>
  ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings })
