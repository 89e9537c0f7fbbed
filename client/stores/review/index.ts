import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { DrivenBy, Mood, Pace, Visibility, WarningStrength, WarningTopic } from '@contract/keys'
import type { BookReview, Id } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { latestOnly } from '@/core/latest'
import { serialQueue } from '@/core/serialQueue'
import { mergeEdits } from '@/utils/mergeEdits'
import { clampReviewText, emptyReviewDraft, toggleMoodPick, toggleWarningPick } from '@/utils/reading/reviewDraft'
import { useAuthStore } from '../auth'
import { bookRated, changedElsewhere, readerChanged } from '../events'
import { loadSavedReview } from './loadSavedReview'
import { removeUnsentReview, storeUnsentReview, findUnsentReview } from './unsentReview'

/** The one review that is being written. It stays until another book's review is opened. */
export const useReviewStore = defineStore('review', () => {
  const auth = useAuthStore()
  const userBookId = ref<Id | null>(null)
  const draft = ref(emptyReviewDraft())
  /** Whether it is known what has been saved before: only then may anything be changed or posted. */
  const loaded = ref(false)
  const saving = ref(false)
  /** The book's own rating when the draft last heard of it. */
  let bookRating: number | null | undefined
  /** As it was last posted. */
  let savedReview: BookReview | null = null
  /** Asking and posting take turns: no answer then tells of less than what has been posted here. */
  let enqueue = serialQueue()

  /** The former book's draft goes at once, however long the answer for this one takes. */
  function switchToBook(id: Id | null) {
    if (id === userBookId.value) return
    userBookId.value = id
    draft.value = emptyReviewDraft()
    loaded.value = false
    bookRating = undefined
  }

  readerChanged.on(() => {
    switchToBook(null)
    saving.value = false
    enqueue = serialQueue()
  })

  /** Opens the review of a book. Its own rating is left out where it isn't known. */
  async function load(id: Id, rating?: number | null): Promise<BookReview> {
    switchToBook(id)
    updateBookRating(rating)
    if (loaded.value) return draft.value

    const saved = await loadSavedReview(id)
    // Meanwhile another book may have been opened, or an earlier question about this one answered.
    if (id !== userBookId.value || loaded.value) return draft.value
    savedReview = saved
    bookRating ??= saved?.rating ?? null
    const unsent = findUnsentReview(auth.me?.id ?? '', id, savedReview)
    draft.value = toDraft(unsent?.draft ?? saved)
    // The answer may not know yet of stars that were given to the book a moment ago.
    if (bookRating !== unsent?.bookRating) updateDraft({ rating: bookRating })
    loaded.value = true
    return draft.value
  }

  const isOpen = (id: Id | null) => id === userBookId.value && loaded.value

  /** Another device may have posted something newer, which what stands here would overwrite. */
  const startCall = latestOnly()
  changedElsewhere.on(() => {
    // Of several questions that wait, one is enough.
    const isNewest = startCall()
    return enqueue(async () => { if (isNewest()) await mergeNewerReview() })
  })

  /** What was changed here since the last posting stays. */
  async function mergeNewerReview() {
    const id = userBookId.value
    if (!id || !loaded.value) return
    const newer = await loadReviewWithRating(id).catch(ignoreApiError)
    if (!newer || !isOpen(id)) return
    const { saved, rating } = newer
    const newerDraft = { ...toDraft(saved), rating }
    draft.value = mergeEdits(draft.value, { ...toDraft(savedReview), rating: bookRating ?? null }, newerDraft)
    bookRating = rating
    savedReview = saved
    void bookRated.trigger({ userBookId: id, rating })
    if (JSON.stringify(draft.value) !== JSON.stringify(newerDraft)) storeDraft()
  }

  /** A rating given elsewhere since the last visit counts more than the stars of an old draft. */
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
    storeUnsentReview(auth.me.id, { userBookId: userBookId.value, draft: draft.value, saved: savedReview, bookRating })
  }

  const setText = (text: string) => change({ text: clampReviewText(text).text })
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
    const [id, readerId] = [userBookId.value, auth.me?.id]
    if (!id || !loaded.value) return
    let sentDraft = draft.value
    saving.value = true
    try {
      const saved = await enqueue(async () => {
        // Who writes with two devices posts with both, before either has been looked at anew.
        await mergeNewerReview()
        // While this waited, another book may have been opened.
        if (isOpen(id)) sentDraft = draft.value
        return call('PUT /library/:id/review', { params: { id }, body: reviewBody(sentDraft) })
      })
      if (readerId) removeUnsentReview(readerId, id)
      if (id === userBookId.value) {
        bookRating = saved.rating
        savedReview = saved
        // What was written after the press on the button isn't lost.
        if (draft.value === sentDraft) draft.value = toDraft(saved)
        else storeDraft()
      }
      return saved
    } finally {
      saving.value = false
    }
  }

  return {
    userBookId, draft, loaded, saving, switchToBook, load, save,
    setText, setRating, setSpoiler, toggleMood, setPace, setDrivenBy, setVisibility, toggleWarning, setStrength,
  }
})

/** How long an answer may take, in milliseconds: a review that is to be posted waits for it. */
const timeoutMs = 5000

/** A book that has no review yet may have been given stars. */
async function loadReviewWithRating(id: Id) {
  const saved = await loadSavedReview(id, timeoutMs)
  const { rating } = saved ?? await call('GET /library/:id', { params: { id }, timeoutMs })
  return { saved, rating }
}

const toDraft = (review: BookReview | null): BookReview =>
  ({ ...emptyReviewDraft(), ...review, visibility: review?.visibility ?? 'friends' })

/** The server takes exactly these; its answers may hold more. */
const reviewBody = ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings }: BookReview): BookReview =>
  ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings })
