import { ref, type Ref } from 'vue'
import type { Id, ProgressResult, SessionResult, TodayStatus, UserBook } from '@contract/records'
import { ignoreApiError } from '@/core/logErrors'
import {
  willBeRetried, storeUnsent, nextSaveNumber, saveNumberWithoutPosition, createOutbox, unsentReadings,
  unsentReadingsBefore, findUnsentSession, type ProgressEntry, type ReadingEntry,
} from '@/core/outbox'
import { dayKey } from '@/utils/dates/days'
import { randomUuid } from '@/utils/randomUuid'
import { sessionRecord, type StoppedSession } from '@/utils/reading/readingSession'
import { useAuthStore } from '../auth'
import { booksChanged, refetchNeeded } from '../events'
import type { useCachedBooks } from './cachedBooks'
import { positionFields, withUnsentPositions } from './unsent'

interface Library extends Pick<ReturnType<typeof useCachedBooks>, 'books' | 'setBooks' | 'mergeBooks' | 'changeBook'> {
  unsent: Ref<ReadingEntry[]>
  setToday: (today: TodayStatus, book: UserBook, sentReadings: readonly ReadingEntry[]) => void
}

/** Saves sessions and progress. They count on the device at once, and are sent until the server has confirmed them. */
export function useReadings({ unsent, books, setBooks, mergeBooks, changeBook, setToday }: Library) {
  const auth = useAuthStore()
  /** The latest saved session of each book, for the session summary. */
  const stopped = ref<Record<Id, SessionResult>>({})
  let sendReading = createOutbox(applySaved)

  function clearReadings() {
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
    const updateUnsent = () => { unsent.value = unsentReadings(readerId) }
    const result = sendReading(readerId, reading)
    updateUnsent()
    try {
      return await result
    } catch (error) {
      const isStillUnsent = willBeRetried(error)
      if (!isStillUnsent) updateUnsent()
      throw error
    }
  }

  function showUnsentPosition(userBookId: Id) {
    const book = books.value.get(userBookId)
    if (book) setBooks([withUnsentPositions(book, unsent.value)])
  }

  /**
   * Saves a stopped session, or changes its end position. If the server can't be reached, the device stores it. Without
   * `endPage`, the session keeps the position that the reader has already entered, even if the server has it.
   */
  function saveSession(state: StoppedSession, endPage?: number, percent?: number) {
    const startPosition = { endPage: state.startPage, percent: undefined, save: saveNumberWithoutPosition }
    const position = endPage === undefined
      ? findUnsentSession(state.readerId, state.sessionId) ?? startPosition
      : { endPage, percent, save: nextSaveNumber() }
    const record = sessionRecord(state, position.endPage, position.percent ?? undefined)
    const result = send(state.readerId, { ...record, save: position.save })
    showUnsentPosition(state.userBookId)
    return result
  }

  /**
   * Saves progress that was entered by hand. If the server can't be reached, the device stores it. Pass a percentage
   * only if the page total is unknown. Without a page or percentage, the book's position stays as it is.
   */
  function saveProgress(
    userBookId: Id, page: number | undefined, minutes: number, percent?: number,
  ): Promise<ProgressResult> {
    const readerId = auth.me?.id ?? ''
    const reading: ProgressEntry = {
      id: randomUuid(), userBookId, page, minutes, percent, localDate: dayKey(), at: new Date().toISOString(),
    }
    // Store the progress now, since earlier changes of the book are sent first and may never get a response.
    storeUnsent(readerId, reading)
    const book = books.value.get(userBookId)
    const hasPosition = page !== undefined || percent !== undefined
    const position = book && hasPosition ? positionFields(book, { page, percent }) : {}
    return changeBook(userBookId, position, () => sendInOrder(readerId, reading), result => result.userBook)
  }

  /**
   * Sends new progress after the book's earlier unsent readings. If one of them arrived after the progress, the book
   * would go back to the earlier position.
   */
  async function sendInOrder(readerId: Id, progress: ProgressEntry): Promise<ProgressResult> {
    const earlierReadings = unsentReadingsBefore(readerId, progress)
    for (const reading of earlierReadings) send(readerId, reading).catch(ignoreApiError)
    const result = await send(readerId, progress)
    // Visible data may have been loaded before the earlier readings were saved.
    if (earlierReadings.length) void refetchNeeded.trigger()
    return result
  }

  /** Sends the reader's unsent readings. Returns the errors of those that can't be saved. */
  async function sendUnsent(readerId: Id): Promise<unknown[]> {
    const finalErrors: unknown[] = []
    const unsentAtStart = unsentReadings(readerId)
    // Another window may have sent readings that are still counted as unsent here.
    const wereSomeSentElsewhere = unsent.value.length > unsentAtStart.length
    if (wereSomeSentElsewhere) unsent.value = unsentAtStart
    for (const { id } of unsentAtStart) {
      await sendIfStillUnsent(readerId, id).catch(error => {
        const willRetry = unsent.value.some(entry => entry.id === id)
        if (!willRetry) finalErrors.push(error)
      })
    }
    // Refetch visible data, which may have been loaded before these readings were saved.
    const remainingIds = new Set(unsentReadings(readerId).map(({ id }) => id))
    const hasSavedAny = unsentAtStart.some(({ id }) => !remainingIds.has(id))
    if (hasSavedAny) void refetchNeeded.trigger()
    return finalErrors
  }

  /** Sends the latest version of a reading, since its end page may have changed. */
  async function sendIfStillUnsent(readerId: Id, id: Id) {
    const reading = unsentReadings(readerId).find(entry => entry.id === id)
    if (!reading) return
    const result = send(readerId, reading)
    showUnsentPosition(reading.userBookId)
    await result
  }

  return { stopped, saveSession, progress: saveProgress, sendUnsent, clearReadings }
}
