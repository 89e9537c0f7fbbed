import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { DrivenBy, Mood, Pace, Visibility, WarningStrength, WarningTopic } from '@contract/keys'
import type { BookReview, Id } from '@contract/records'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
import { clampReviewText, emptyReviewDraft, toggleMoodPick, toggleWarningPick } from '@/utils/reading/reviewDraft'
import { useAuthStore } from '../auth'
import { changedElsewhere, readerChanged } from '../channel'
import { savedReview } from './savedReview'
import { forgetReview, keepReview, unsentReview } from './unsentReview'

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
  let posted: BookReview | null = null

  /** The former book's draft goes at once, however long the answer for this one takes. */
  function turnTo(id: Id | null) {
    if (id === userBookId.value) return
    userBookId.value = id
    draft.value = emptyReviewDraft()
    loaded.value = false
    bookRating = undefined
  }

  readerChanged.on(() => {
    turnTo(null)
    saving.value = false
  })

  /** Opens the review of a book. Its own rating is left out where it isn't known. */
  async function load(id: Id, rating?: number | null): Promise<BookReview> {
    turnTo(id)
    followBook(rating)
    if (loaded.value) return draft.value

    const saved = await savedReview(id)
    // Meanwhile another book may have been opened, or an earlier question about this one answered.
    if (id !== userBookId.value || loaded.value) return draft.value
    posted = saved
    const unsent = unsentOf(id)
    const written = unsent?.draft ?? saved
    if (written) show(written)
    // The answer may not know yet of stars that were given to the book a moment ago.
    if (bookRating !== undefined && bookRating !== unsent?.bookRating) fill({ rating: bookRating })
    loaded.value = true
    return draft.value
  }

  const unsentOf = (id: Id) => unsentReview(auth.me?.id ?? '', id, posted)

  function show(review: BookReview) {
    draft.value = { ...emptyReviewDraft(), ...review, visibility: review.visibility ?? 'friends' }
  }

  /** Another device may have posted something newer, which what stands here would overwrite. */
  changedElsewhere.on(async () => {
    const [id, before] = [userBookId.value, draft.value]
    if (!id || !loaded.value || unsentOf(id)) return
    const saved = await savedReview(id).catch(ignoreRefusal)
    if (!saved || draft.value !== before) return
    posted = saved
    show(saved)
  })

  /** A rating given elsewhere since the last visit counts more than the stars of an old draft. */
  function followBook(rating: number | null | undefined) {
    if (rating === undefined) return
    if (rating !== bookRating) fill({ rating })
    bookRating = rating
  }

  const fill = (fields: Partial<BookReview>) => { draft.value = { ...draft.value, ...fields } }

  function change(fields: Partial<BookReview>) {
    fill(fields)
    keep()
  }

  function keep() {
    if (!auth.me || !userBookId.value || !loaded.value) return
    keepReview(auth.me.id, { userBookId: userBookId.value, draft: draft.value, saved: posted, bookRating })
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
    const [id, sent, readerId] = [userBookId.value, draft.value, auth.me?.id]
    if (!id || !loaded.value) return
    saving.value = true
    try {
      const saved = await call('PUT /library/:id/review', { params: { id }, body: reviewBody(sent) })
      if (readerId) forgetReview(readerId, id)
      if (id === userBookId.value) {
        bookRating = saved.rating
        posted = saved
        // What was written after the press on the button isn't lost.
        if (draft.value === sent) draft.value = { ...emptyReviewDraft(), ...saved }
        else keep()
      }
      return saved
    } finally {
      saving.value = false
    }
  }

  return {
    userBookId, draft, loaded, saving, turnTo, load, save,
    setText, setRating, setSpoiler, toggleMood, setPace, setDrivenBy, setVisibility, toggleWarning, setStrength,
  }
})

/** The server takes exactly these; its answers may hold more. */
const reviewBody = ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings }: BookReview): BookReview =>
  ({ rating, text, spoiler, moods, pace, drivenBy, visibility, warnings })
