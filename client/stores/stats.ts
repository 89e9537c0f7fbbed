import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { Day } from '@contract/records'
import { apiRequest } from '@/core/api'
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

/** Statistics as the server last told them, by the path under which it did. */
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

  const cached = <Answer>(path: string) => (cache.value[path] ?? null) as Answer | null

  async function get<Answer>(path: string, force = false): Promise<Answer> {
    const known = cached<Answer>(path)
    if (known !== null && !force) return known
    // Should the cache be emptied meanwhile, the answer is as old as the rest of it and goes with it.
    const asked = cache.value
    const answer = await apiRequest<Answer>(path)
    asked[path] = answer
    return answer
  }

  return { cache, pick, get, cached, invalidate }
})
