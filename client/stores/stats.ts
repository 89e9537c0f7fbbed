/*
 * Fetches statistics by request path and keeps the responses, next to the choices on the
 * comparison page. Removing or importing books drops the responses, and a change of reader resets
 * the choices.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Day } from '@contract/records'
import { fetchPath, type RequestPath } from '@/core/call'
import type { CompareChoice } from '@/utils/stats/comparison'
import { bookRemoved, booksImported, readerChanged } from './events'
import { serverRecords } from './serverRecord'

/** The reader's last choice on the comparison page. */
export interface ComparePick {
  year: number | null
  choice: CompareChoice
  from: Day | ''
  to: Day | ''
  /** A username. */
  friend: string
}

/**
 * A function rather than a constant, because the page changes the object in place and a reset
 * needs an untouched one.
 */
const initialPick = (): ComparePick => ({ year: null, choice: 'prev', from: '', to: '', friend: '' })

/** Statistics, cached by the path of their request. */
export const useStatsStore = defineStore('stats', () => {
  const responses = serverRecords((path: string) => fetchPath<object>(path))
  const pick = ref(initialPick())

  bookRemoved.on(responses.clear)
  booksImported.on(responses.clear)
  readerChanged.on(() => { pick.value = initialPick() })

  // The cache holds plain objects, so the result type comes from the path alone and isn't checked
  // at runtime. Null means that nothing is cached, and no request is started.
  const cached = <Result>(path: RequestPath<Result>) => (responses.values.value[path] ?? null) as Result | null
  const get = <Result>(path: RequestPath<Result>, force = false) => responses.load(path, force) as Promise<Result>

  return { pick, get, cached }
})
