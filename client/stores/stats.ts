import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day } from '@contract/records'
import { fetchPath, type RequestPath } from '@/core/call'
import type { CompareChoice } from '@/utils/stats/comparison'
import { bookRemoved, booksImported, readerChanged } from './events'
import { serverRecords } from './serverRecord'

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
  const answers = serverRecords((question: string) => fetchPath<object>(question))
  const pick = ref(firstPick())

  bookRemoved.on(answers.clear)
  booksImported.on(answers.clear)
  readerChanged.on(() => { pick.value = firstPick() })

  const cached = <Answer>(question: RequestPath<Answer>) => (answers.values.value[question] ?? null) as Answer | null
  const get = <Answer>(question: RequestPath<Answer>, force = false) => answers.load(question, force) as Promise<Answer>

  return { pick, get, cached }
})
