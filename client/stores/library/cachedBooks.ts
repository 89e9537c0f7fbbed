import { shallowRef, triggerRef, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import type { ReadingEntry } from '@/core/outbox'
import { serialQueue } from '@/core/serialQueue'
import { bookStatusChanged, workStatusChanged, type BookStatusChange } from '../events'
import { withUnsentPositions } from './unsent'

/**
 * Every book of the reader seen so far, with changes that show before the server has answered. A record is replaced,
 * never changed in place.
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

  function emptyBooks() {
    books.value = new Map()
    changes = new Map()
  }

  /** The one door for records: whoever follows the books is told once, however many there are. */
  function setBooks(records: readonly UserBook[], isNew = false) {
    const statusChanges: BookStatusChange[] = []
    for (const book of records) {
      const from = books.value.get(book.id)?.status ?? null
      // A book that is seen for the first time has been where it is all along.
      const hasChanged = from ? from !== book.status : isNew
      if (hasChanged) statusChanges.push({ book, from })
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

  /** The latest first. */
  const readingsOf = (workId: Id) => [...books.value.values()]
    .filter(({ book }) => book.id === workId)
    .sort((a, b) => b.rereadIndex - a.rereadIndex)

  /** Lists of works say where the latest reading of each stands. */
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

  /** Takes in what the server tells, but for what the reader is changing right now. */
  function mergeBooks(loaded: readonly UserBook[]): UserBook[] {
    // Mostly there is nothing to add, and thousands come at once.
    const positioned = unsent.value.length ? loaded.map(withUnsentPosition) : loaded
    const records = changes.size ? positioned.map(withPendingChanges) : [...positioned]
    setBooks(records)
    return records
  }

  /** Changes reach the server in their order, and a failure takes back only what no later one has touched. */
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
      // It may be kept, and sent later.
      if (current) setBooks([withUnsentPosition(sequencer.reject(patchId, current, before))])
      throw error
    }
  }

  /** The books whose new status the server hasn't confirmed, with the one that it knows: its answers count by that. */
  const pendingStatusChanges = (): BookStatusChange[] => [...changes].flatMap(([id, { sequencer }]) => {
    const book = books.value.get(id)
    const from = book && sequencer.settled(book).status
    return from && from !== book.status ? { book, from } : []
  })

  /** For works that have just been loaded: the server knows nothing yet of a change that is under way. */
  const reapplyPendingStatuses = () => pendingStatusChanges().forEach(({ book }) => announceWorkStatus(book.book.id))

  return {
    books, readingsOf, setBooks, mergeBooks, dropBook, changeBook, pendingStatusChanges,
    reapplyPendingStatuses, emptyBooks,
  }
}
