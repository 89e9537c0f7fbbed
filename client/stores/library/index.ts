import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { Calls } from '@contract/calls'
import type { Format, Status } from '@contract/keys'
import type {
  BookCover, ChangedUserBook, Day, EarnedBadge, Id, UserBook,
} from '@contract/records'
import { ApiError, isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { staleGuard } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import type { ReadingEntry } from '@/core/outbox'
import { saveSessionState } from '@/core/sessionTimerStorage'
import { dayKey } from '@/utils/dates/days'
import { bookRated, bookRemoved, booksChanged, readerChanged } from '../events'
import { retryOnce, withIdempotencyKey } from '../withIdempotencyKey'
import { useCachedBooks } from './cachedBooks'
import { useHome } from './home'
import { useReadings } from './readings'

/** Optional details of a book that the reader adds. */
export interface NewBookDetails {
  /** The title that the reader saw, perhaps that of a translation. It decides the title of their copy. */
  title?: string
  format?: Format
  startedOn?: Day
  finishedOn?: Day
}

export type BookChanges = Omit<Calls['PATCH /library/:id']['body'], 'localDate'>

/** The reader's books. All other stores get them from here, and every change to them is made here. */
export const useLibraryStore = defineStore('library', () => {
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)
  /** Triggers `booksChanged` when the change has succeeded or failed. */
  const announceChange = <Result>(change: Promise<Result>) => change.finally(() => { void booksChanged.trigger() })

  /** Readings that the server hasn't confirmed. */
  const unsent = shallowRef<ReadingEntry[]>([])
  const {
    books, readingsOf, setBooks, mergeBooks, dropBook, changeBook, pendingStatusChanges,
    reapplyPendingStatuses, clearBooks,
  } = useCachedBooks(unsent)
  const { clearHome, ...home } = useHome({ unsent, books, mergeBooks, pendingStatusChanges, loadFresh })
  const { clearReadings, ...readings } = useReadings({
    unsent, books, setBooks, mergeBooks, changeBook, setToday: home.setToday,
  })
  /** New badges for each finished book, until the page for finished books has shown them. */
  const finishBadges = ref<Record<Id, EarnedBadge[]>>({})

  readerChanged.on(() => {
    clearBooks()
    clearHome()
    finishBadges.value = {}
    clearReadings()
  })

  /** Stores a book that was created or changed outside this store. If it is unknown, it counts as new. */
  function remember(book: UserBook): UserBook {
    const areNew = true
    setBooks([book], areNew)
    return book
  }

  bookRated.on(({ userBookId, rating }) => {
    const book = books.value.get(userBookId)
    if (book && book.rating !== rating) mergeBooks([{ ...book, rating }])
  })

  async function get(id: Id, force = false): Promise<UserBook> {
    const cachedBook = books.value.get(id)
    if (cachedBook && !force) return cachedBook
    try {
      const loaded = await loadFresh(() => call('GET /library/:id', { params: { id } }))
      const [book = loaded] = mergeBooks([loaded])
      return book
    } catch (error) {
      const wasRemovedMeanwhile = cachedBook && !books.value.has(id)
      if (wasRemovedMeanwhile) return cachedBook
      throw error
    }
  }

  const refetch = (id: Id) => get(id, true)

  const list = async (status?: Status): Promise<UserBook[]> =>
    mergeBooks(await loadFresh(() => call('GET /library', { query: { status } })))

  const sendBook = withIdempotencyKey((id, book: Omit<Calls['POST /library']['body'], 'id'>) =>
    call('POST /library', { body: { id, ...book } }))

  async function add(bookId: Id, status: Status = 'reading', scanned = false, details: NewBookDetails = {}) {
    const book = { bookId, status, localDate: dayKey(), ...(scanned && { scanned }), ...details }
    const addedBook = await announceChange(sendBook(book)).catch(error => {
      if (error instanceof ApiError && error.code === 'already_in_library') void loadExistingBook(bookId)
      throw error
    })
    return remember(addedBook)
  }

  /** Loads a book that was added on another device, so that lists of works show its status. */
  async function loadExistingBook(workId: Id) {
    const work = await loadFresh(() => call('GET /books/:id', { params: { id: workId } })).catch(ignoreApiError)
    if (work?.myBook) remember(work.myBook)
  }

  async function patch(id: Id, fields: BookChanges): Promise<UserBook> {
    const today = dayKey()
    const body = { ...fields, localDate: today }
    const send = () => announceChange(retryOnce(() => call('PATCH /library/:id', { params: { id }, body })))
    const isFinishing = fields.status === 'read' && books.value.get(id)?.status !== 'read'
    // Without a finish date in the change, the server sets today's.
    const shownFields = isFinishing ? { finishedOn: today, ...fields } : fields
    const savedBook = await changeBook(id, shownFields, send, withoutBadges)
    if (fields.status === 'read') finishBadges.value[id] = savedBook.newBadges
    return books.value.get(id) ?? withoutBadges(savedBook)
  }

  /** Starts a book, unless its status has changed on another device, where it may even be finished. */
  async function startReading({ id, status }: UserBook): Promise<UserBook> {
    const book = await get(id, true)
    if (book.status !== status) return book
    return patch(id, { status: 'reading', ...(!book.startedOn && { startedOn: dayKey() }) })
  }

  /** Makes a work private or public, with all its readings. */
  async function setPrivate(book: UserBook, isPrivate: boolean) {
    const privacy = { private: isPrivate }
    const send = () => announceChange(call('PUT /library/:id/private', { params: { id: book.id }, body: privacy }))
    await changeBook(book.id, privacy, send, () => ({ ...books.value.get(book.id) ?? book, ...privacy }))
    const otherReadings = readingsOf(book.book.id).filter(({ id }) => id !== book.id)
    setBooks(otherReadings.map(reading => ({ ...reading, ...privacy })))
  }

  /** Shows the new cover of a work on all its readings. */
  function showCover({ id: workId, coverUrl, coverTint = null }: BookCover) {
    setBooks(readingsOf(workId).map(reading => ({ ...reading, book: { ...reading.book, coverUrl, coverTint } })))
  }

  /** Removes a book once the server has confirmed it, because its reading history is deleted, too. */
  async function remove(id: Id, workId = books.value.get(id)?.book.id) {
    await announceChange(retryOnce(() => call('DELETE /library/:id', { params: { id } }))).catch(error => {
      // The book was already removed on another device.
      if (!isNotFound(error)) throw error
    })
    // A running session of this book could no longer be saved or shown.
    saveSessionState(null, id)
    void bookRemoved.trigger({ userBookId: id, workId: workId ?? null })
    dropBook(id, workId)
  }

  const reread = async (id: Id) =>
    remember(await announceChange(call('POST /library/:id/reread', { params: { id } })))

  return {
    books, finishBadges, ...readings, ...home, readingsOf, pendingStatusChanges, reapplyPendingStatuses,
    remember, mergeBooks, get, refetch, list, add, patch, startReading, setPrivate, showCover, remove, reread,
  }
})

const withoutBadges = ({ newBadges: _, ...book }: ChangedUserBook): UserBook => book
