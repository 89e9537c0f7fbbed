import { ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { OptimisticSequencer } from '@/core/optimisticSequencer'

/** Every book of the reader seen so far, with changes that show before the server has answered. */
export function useCachedBooks(remember: (book: UserBook) => UserBook) {
  const books = ref<Record<Id, UserBook>>({})
  let changes = new Map<Id, OptimisticSequencer<UserBook>>()

  function emptyBooks() {
    books.value = {}
    changes = new Map()
  }

  /** Of overlapping changes each answer or failure touches only what no later one has touched. */
  async function changeBook<Answer>(
    id: Id, fields: Partial<UserBook>, send: () => Promise<Answer>, bookOf: (answer: Answer) => UserBook,
  ): Promise<Answer> {
    const known = books.value[id]
    if (!known) {
      const answer = await send()
      remember(bookOf(answer))
      return answer
    }

    const sequencer = changes.get(id) ?? new OptimisticSequencer<UserBook>()
    changes.set(id, sequencer)
    const { id: turn, before } = sequencer.begin(known, fields)
    books.value[id] = { ...known, ...fields }
    try {
      const answer = await send()
      const current = books.value[id]
      if (current) remember(sequencer.resolve(turn, current, bookOf(answer)))
      return answer
    } catch (error) {
      const current = books.value[id]
      if (current) remember(sequencer.reject(turn, current, before))
      throw error
    }
  }

  return { books, changeBook, emptyBooks }
}
