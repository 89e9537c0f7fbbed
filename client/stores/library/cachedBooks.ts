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
  const newChanges = () => ({ sequencer: new OptimisticSequencer<UserBook>(), inOrder: serialQueue() })
  let changes = new Map<Id, ReturnType<typeof newChanges>>()

  function changesOf(id: Id) {
    const known = changes.get(id) ?? newChanges()
    changes.set(id, known)
    return known
  }

  function emptyBooks() {
    books.value = new Map()
    changes = new Map()
  }

  /** The one door for records: whoever follows the books is told once, however many there are. */
  function setBooks(records: readonly UserBook[], isNew = false) {
    const moves: BookStatusChange[] = []
    const known = books.value
    for (const book of records) {
      const from = known.get(book.id)?.status ?? null
      // A book that is seen for the first time has been where it is all along.
      if (from ? from !== book.status : isNew) moves.push({ book, from })
      known.set(book.id, book)
    }
    triggerRef(books)
    for (const move of moves) {
      void bookStatusChanged.trigger(move)
      markWork(move.book.book.id)
    }
  }

  function dropBook(id: Id, workId?: Id) {
    books.value.delete(id)
    triggerRef(books)
    if (workId) markWork(workId)
  }

  /** The latest first. */
  const readingsOf = (workId: Id) => [...books.value.values()]
    .filter(({ book }) => book.id === workId)
    .sort((a, b) => b.rereadIndex - a.rereadIndex)

  /** Lists of works say where the latest reading of each stands. */
  function markWork(workId: Id) {
    const [latest] = readingsOf(workId)
    void workStatusChanged.trigger({ workId, status: latest?.status ?? null, userBookId: latest?.id ?? null })
  }

  const asLeftHere = (told: UserBook) => withUnsentPositions(told, unsent.value)

  function withChanges(told: UserBook): UserBook {
    const sequencer = changes.get(told.id)?.sequencer
    const known = sequencer && books.value.get(told.id)
    return known ? sequencer.refresh(known, told) : told
  }

  /** Takes in what the server tells, but for what the reader is changing right now. */
  function mergeBooks(told: readonly UserBook[]): UserBook[] {
    // Mostly there is nothing to add, and thousands come at once.
    const asLeft = unsent.value.length ? told.map(asLeftHere) : told
    const records = changes.size ? asLeft.map(withChanges) : [...asLeft]
    setBooks(records)
    return records
  }

  /** Changes reach the server in their order, and a failure takes back only what no later one has touched. */
  async function changeBook<Answer>(
    id: Id, fields: Partial<UserBook>, send: () => Promise<Answer>, bookOf: (answer: Answer) => UserBook,
  ): Promise<Answer> {
    const known = books.value.get(id)
    if (!known) {
      const answer = await send()
      setBooks([asLeftHere(bookOf(answer))])
      return answer
    }

    const { sequencer, inOrder } = changesOf(id)
    const { id: turn, before } = sequencer.begin(known, fields)
    setBooks([{ ...known, ...fields }])
    try {
      const answer = await inOrder(send)
      const current = books.value.get(id)
      if (current) setBooks([sequencer.resolve(turn, current, asLeftHere(bookOf(answer)))])
      return answer
    } catch (error) {
      const current = books.value.get(id)
      // It may be kept, and sent later.
      if (current) setBooks([asLeftHere(sequencer.reject(turn, current, before))])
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
  const reapplyPendingStatuses = () => pendingStatusChanges().forEach(({ book }) => markWork(book.book.id))

  return {
    books, readingsOf, setBooks, mergeBooks, dropBook, changeBook, pendingStatusChanges,
    reapplyPendingStatuses, emptyBooks,
  }
}
