import { shallowRef, triggerRef, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import type { ReadingEntry } from '@/core/outbox'
import { serialQueue } from '@/core/serialQueue'
import { bookStatusChanged, workStatusChanged, type BookStatusChange } from '../events'
import { withUnsentPositions } from './unsent'

/**
 * All books of the reader that have been loaded, including changes that the server hasn't confirmed. Records are
 * replaced, never changed in place.
 */
export function useCachedBooks(unsent: Readonly<Ref<readonly ReadingEntry[]>>) {
  const books = shallowRef(new Map<Id, UserBook>())
  const newChanges = () => ({ sequencer: new OptimisticSequencer<UserBook>(), enqueue: serialQueue() })
  let changes = new Map<Id, ReturnType<typeof newChanges>>()

  function changesOf(id: Id) {
    const bookChanges = changes.get(id) ?? newChanges()
    changes.set(id, bookChanges)
    return bookChanges
  }

  function clearBooks() {
    books.value = new Map()
    changes = new Map()
  }

  /** Stores all new and changed records, and triggers watchers only once for all of them. */
  function setBooks(records: readonly UserBook[], areNew = false) {
    const statusChanges: BookStatusChange[] = []
    for (const book of records) {
      const previousStatus = books.value.get(book.id)?.status ?? null
      // A book that is loaded for the first time hasn't changed its status, unless it is new.
      const hasChanged = previousStatus ? previousStatus !== book.status : areNew
      if (hasChanged) statusChanges.push({ book, from: previousStatus })
      books.value.set(book.id, book)
    }
    triggerRef(books)
    for (const change of statusChanges) {
      void bookStatusChanged.trigger(change)
      announceWorkStatus(change.book.book.id)
    }
  }

  function dropBook(id: Id, workId?: Id) {
    books.value.delete(id)
    triggerRef(books)
    if (workId) announceWorkStatus(workId)
  }

  /** Returns all readings of a work, latest first. */
  const readingsOf = (workId: Id) => [...books.value.values()]
    .filter(({ book }) => book.id === workId)
    .sort((a, b) => b.rereadIndex - a.rereadIndex)

  /** Reports the status of the latest reading, which lists of works show. */
  function announceWorkStatus(workId: Id) {
    const [latest] = readingsOf(workId)
    void workStatusChanged.trigger({ workId, status: latest?.status ?? null, userBookId: latest?.id ?? null })
  }

  const withUnsentPosition = (loaded: UserBook) => withUnsentPositions(loaded, unsent.value)

  function withPendingChanges(loaded: UserBook): UserBook {
    const sequencer = changes.get(loaded.id)?.sequencer
    const current = sequencer && books.value.get(loaded.id)
    return current ? sequencer.refresh(current, loaded) : loaded
  }

  /** Stores books from the server. Pending changes and unsent readings are kept. */
  function mergeBooks(loaded: readonly UserBook[]): UserBook[] {
    // Skip steps that have nothing to do, since thousands of books may arrive at once.
    const positioned = unsent.value.length ? loaded.map(withUnsentPosition) : loaded
    const records = changes.size ? positioned.map(withPendingChanges) : [...positioned]
    setBooks(records)
    return records
  }

  /** Shows a change at once. Changes are sent in order, and a failed one rolls back only fields without a later one. */
  async function changeBook<Result>(
    id: Id, fields: Partial<UserBook>, send: () => Promise<Result>, toBook: (result: Result) => UserBook,
  ): Promise<Result> {
    const book = books.value.get(id)
    if (!book) {
      const result = await send()
      setBooks([withUnsentPosition(toBook(result))])
      return result
    }

    const { sequencer, enqueue } = changesOf(id)
    const { id: patchId, before } = sequencer.begin(book, fields)
    setBooks([{ ...book, ...fields }])
    try {
      const result = await enqueue(send)
      const current = books.value.get(id)
      if (current) setBooks([sequencer.resolve(patchId, current, withUnsentPosition(toBook(result)))])
      return result
    } catch (error) {
      const current = books.value.get(id)
      // Unsent progress stays visible, because it is sent again later.
      if (current) setBooks([withUnsentPosition(sequencer.reject(patchId, current, before))])
      throw error
    }
  }

  /** Returns books whose new status isn't confirmed, each with the status that the server's responses still have. */
  const pendingStatusChanges = (): BookStatusChange[] => [...changes].flatMap(([id, { sequencer }]) => {
    const book = books.value.get(id)
    const from = book && sequencer.settled(book).status
    return from && from !== book.status ? { book, from } : []
  })

  /** Restores pending statuses in lists of works that have just been loaded. */
  const reapplyPendingStatuses = () => pendingStatusChanges().forEach(({ book }) => announceWorkStatus(book.book.id))

  return {
    books, readingsOf, setBooks, mergeBooks, dropBook, changeBook, pendingStatusChanges,
    reapplyPendingStatuses, clearBooks,
  }
}
