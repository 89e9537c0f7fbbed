import { ref, type Ref } from 'vue'
import type { Id, ProgressResult, SessionResult, TodayStatus, UserBook } from '@contract/records'
import {
  willBeRetried, storeUnsent, nextSaveNumber, createOutbox, unsentReadings, findUnsentSession,
  type ProgressEntry, type ReadingEntry,
} from '@/core/outbox'
import { dayKey } from '@/utils/dates/days'
import { randomUuid } from '@/utils/randomUuid'
import { sessionRecord, type StoppedSession } from '@/utils/reading/readingSession'
import { useAuthStore } from '../auth'
import { booksChanged, changedElsewhere } from '../events'
import type { useCachedBooks } from './cachedBooks'
import { withUnsentPositions } from './unsent'

interface Library extends Pick<ReturnType<typeof useCachedBooks>, 'books' | 'setBooks' | 'mergeBooks' | 'changeBook'> {
  unsent: Ref<ReadingEntry[]>
  setToday: (today: TodayStatus, read: UserBook, sent: readonly ReadingEntry[]) => void
}

/** What the reader has read: it counts on the device at once, and is sent until the server has confirmed it. */
export function useReadings({ unsent, books, setBooks, mergeBooks, changeBook, setToday }: Library) {
  const auth = useAuthStore()
  /** The latest answer to a session with each book; the summary takes its entry. */
  const stopped = ref<Record<Id, SessionResult>>({})
  let sendReading = createOutbox(take)

  function emptyReadings() {
    stopped.value = {}
    unsent.value = []
    sendReading = createOutbox(take)
  }

  function take(result: ProgressResult | SessionResult, readerId: Id) {
    const sent = unsent.value.filter(({ id }) => 'session' in result && id === result.session.id)
    unsent.value = unsentReadings(readerId)
    void booksChanged.trigger()
    if ('session' in result) stopped.value[result.userBook.id] = result
    mergeBooks([result.userBook])
    setToday(result.today, result.userBook, sent)
  }

  async function send(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    const answer = sendReading(readerId, reading)
    unsent.value = unsentReadings(readerId)
    try {
      return await answer
    } catch (error) {
      if (!willBeRetried(error)) unsent.value = unsentReadings(readerId)
      throw error
    }
  }

  function showPlace(userBookId: Id) {
    const book = books.value.get(userBookId)
    if (book) setBooks([withUnsentPositions(book, unsent.value)])
  }

  /**
   * Saves a stopped session, or another place where it ended. Without an answer the device keeps it. Without a place it
   * stays where the reader has put it, be it in another window or before the app was closed.
   */
  function saveSession(state: StoppedSession, endPage?: number, percent?: number) {
    const place = endPage === undefined ? findUnsentSession(state.readerId, state.sessionId) : { endPage, percent }
    const record = sessionRecord(state, place?.endPage ?? state.startPage, place?.percent ?? undefined)
    const answer = send(state.readerId, { ...record, save: nextSaveNumber() })
    showPlace(state.userBookId)
    return answer
  }

  /**
   * Saves how far a book has been read without a clock. Without an answer the device keeps it, too. A percentage counts
   * only for a book without any page total. Minutes alone leave the book where it is, also on another device.
   */
  function progress(
    userBookId: Id, page: number | undefined, minutes: number, percent?: number,
  ): Promise<ProgressResult> {
    const readerId = auth.me?.id ?? ''
    const reading: ProgressEntry = {
      id: randomUuid(), userBookId, page, minutes, percent, localDate: dayKey(), at: new Date().toISOString(),
    }
    // Other changes of the book go first, and may never be answered.
    storeUnsent(readerId, reading)
    const place = { ...(page !== undefined && { progressPage: page }), ...(percent !== undefined && { percent }) }
    return changeBook(userBookId, place, () => send(readerId, reading), answer => answer.userBook)
  }

  /** Sends what the device still keeps of a reader. Yields why some of it will never be saved. */
  async function sendUnsent(readerId: Id): Promise<unknown[]> {
    const refusals: unknown[] = []
    const kept = unsentReadings(readerId)
    // Another window may have sent what this one still counts.
    if (unsent.value.length > kept.length) unsent.value = kept
    for (const { id, userBookId } of kept) {
      // Meanwhile it may have arrived, or been given another end page.
      const reading = unsentReadings(readerId).find(unsent => unsent.id === id)
      if (!reading) continue
      const answer = send(readerId, reading)
      showPlace(userBookId)
      await answer.catch(error => { if (!unsent.value.some(other => other.id === id)) refusals.push(error) })
    }
    // What is on the screen may have been asked for before.
    const left = new Set(unsentReadings(readerId).map(({ id }) => id))
    if (kept.some(({ id }) => !left.has(id))) void changedElsewhere.trigger()
    return refusals
  }

  return { stopped, saveSession, progress, sendUnsent, emptyReadings }
}
