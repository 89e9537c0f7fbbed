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
  let sendReading = createOutbox(applySaved)

  function emptyReadings() {
    stopped.value = {}
    unsent.value = []
    sendReading = createOutbox(applySaved)
  }

  function applySaved(result: ProgressResult | SessionResult, readerId: Id) {
    const sentReadings = unsent.value.filter(({ id }) => 'session' in result && id === result.session.id)
    unsent.value = unsentReadings(readerId)
    void booksChanged.trigger()
    if ('session' in result) stopped.value[result.userBook.id] = result
    mergeBooks([result.userBook])
    setToday(result.today, result.userBook, sentReadings)
  }

  async function send(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    const result = sendReading(readerId, reading)
    unsent.value = unsentReadings(readerId)
    try {
      return await result
    } catch (error) {
      if (!willBeRetried(error)) unsent.value = unsentReadings(readerId)
      throw error
    }
  }

  function showUnsentPosition(userBookId: Id) {
    const book = books.value.get(userBookId)
    if (book) setBooks([withUnsentPositions(book, unsent.value)])
  }

  /**
   * Saves a stopped session, or another place where it ended. Without an answer the device keeps it. Without a place it
   * stays where the reader has put it, be it in another window or before the app was closed.
   */
  function saveSession(state: StoppedSession, endPage?: number, percent?: number) {
    const position = endPage === undefined ? findUnsentSession(state.readerId, state.sessionId) : { endPage, percent }
    const record = sessionRecord(state, position?.endPage ?? state.startPage, position?.percent ?? undefined)
    const result = send(state.readerId, { ...record, save: nextSaveNumber() })
    showUnsentPosition(state.userBookId)
    return result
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
    const position = { ...(page !== undefined && { progressPage: page }), ...(percent !== undefined && { percent }) }
    return changeBook(userBookId, position, () => send(readerId, reading), result => result.userBook)
  }

  /** Sends what the device still keeps of a reader. Yields why some of it will never be saved. */
  async function sendUnsent(readerId: Id): Promise<unknown[]> {
    const finalErrors: unknown[] = []
    const unsentAtStart = unsentReadings(readerId)
    // Another window may have sent what this one still counts.
    if (unsent.value.length > unsentAtStart.length) unsent.value = unsentAtStart
    for (const { id, userBookId } of unsentAtStart) {
      // Meanwhile it may have arrived, or been given another end page.
      const reading = unsentReadings(readerId).find(entry => entry.id === id)
      if (!reading) continue
      const result = send(readerId, reading)
      showUnsentPosition(userBookId)
      await result.catch(error => {
        const willRetry = unsent.value.some(entry => entry.id === id)
        if (!willRetry) finalErrors.push(error)
      })
    }
    // What is on the screen may have been asked for before.
    const remainingIds = new Set(unsentReadings(readerId).map(({ id }) => id))
    if (unsentAtStart.some(({ id }) => !remainingIds.has(id))) void changedElsewhere.trigger()
    return finalErrors
  }

  return { stopped, saveSession, progress, sendUnsent, emptyReadings }
}
