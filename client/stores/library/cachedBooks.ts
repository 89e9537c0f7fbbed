import { ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'

/** Every book of the reader seen so far, with changes that show before the server has answered. */
export function useCachedBooks(remember: (book: UserBook) => UserBook) {
  const books = ref<Record<Id, UserBook>>({})
  const newChanges = () => ({ sequencer: new OptimisticSequencer<UserBook>(), inOrder: oneByOne() })
  let changes = new Map<Id, ReturnType<typeof newChanges>>()

  function changesOf(id: Id) {
    const known = changes.get(id) ?? newChanges()
    changes.set(id, known)
    return known
  }

  function emptyBooks() {
    books.value = {}
    changes = new Map()
  }

  /** Changes reach the server in their order, and a failure takes back only what no later one has touched. */
  async function changeBook<Answer>(
    id: Id, fields: Partial<UserBook>, send: () => Promise<Answer>, bookOf: (answer: Answer) => UserBook,
  ): Promise<Answer> {
    const known = books.value[id]
    if (!known) {
      const answer = await send()
      remember(bookOf(answer))
      return answer
    }

    const { sequencer, inOrder } = changesOf(id)
    const { id: turn, before } = sequencer.begin(known, fields)
    books.value[id] = { ...known, ...fields }
    try {
      const answer = await inOrder(send)
      const current = books.value[id]
      if (current) remember(sequencer.resolve(turn, current, bookOf(answer)))
      return answer
    } catch (error) {
      const current = books.value[id]
      if (current) remember(sequencer.reject(turn, current, before))
      throw error
    }
  }

  /** A book as the server tells it, but for what the reader is changing right now. */
  function withChanges(book: UserBook): UserBook {
    const known = books.value[book.id]
    return known ? changesOf(book.id).sequencer.refresh(known, book) : book
  }

  return { books, changeBook, withChanges, emptyBooks }
}
