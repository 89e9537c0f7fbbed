import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { Day } from '@contract/records'
import { ask, type Question } from '@/core/call'
import type { CompareChoice } from '@/utils/stats/urls'
import { bookRemoved, booksImported, readerChanged } from './channel'

/** What the reader last compared a year with. */
export interface ComparePick {
  year: number | null
  choice: CompareChoice
  from: Day | ''
  to: Day | ''
  /** A username. */
  friend: string
}

const firstPick = (): ComparePick => ({ year: null, choice: 'prev', from: '', to: '', friend: '' })

/** Statistics as the server last told them, by what it was asked. */
export const useStatsStore = defineStore('stats', () => {
  const cache = shallowRef<Record<string, unknown>>({})
  const pick = ref(firstPick())

  const invalidate = () => { cache.value = {} }

  bookRemoved.on(invalidate)
  booksImported.on(invalidate)
  readerChanged.on(() => {
    invalidate()
    pick.value = firstPick()
  })

  const cached = <Answer>(question: Question<Answer>) => (cache.value[question] ?? null) as Answer | null

  async function get<Answer>(question: Question<Answer>, force = false): Promise<Answer> {
    const known = cached(question)
    if (known !== null && !force) return known
    // Should the cache be emptied meanwhile, the answer is as old as the rest of it and goes with it.
    const asked = cache.value
    const answer = await ask(question)
    asked[question] = answer
    return answer
  }

  return { cache, pick, get, cached, invalidate }
})
