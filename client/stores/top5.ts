import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { BookBrief, Top5List, YearReview } from '@contract/records'
import { apiRequest } from '@/core/api'
import { freshAnswers } from '@/core/latest'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { dayKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, booksImported, readerChanged } from './channel'

/** The reader's five favourites of each year, and the year in review that ends with them. */
export const useTop5Store = defineStore('top5', () => {
  const lists = ref<Record<number, Top5List>>({})
  const reviews = ref<Record<number, YearReview>>({})
  let changes: Record<number, OptimisticSequencer<Top5List>> = {}
  let inOrder = oneByOne()
  const { ask, outdate } = freshAnswers()
  booksChanged.on(outdate)

  function empty() {
    lists.value = {}
    reviews.value = {}
    changes = {}
    inOrder = oneByOne()
  }
  readerChanged.on(empty)
  bookRemoved.on(empty)
  booksImported.on(empty)

  /** Takes in an answer, but for what has been changed since it was asked for. */
  async function request(year: number, change: Partial<Top5List>, send: () => Promise<Top5List>): Promise<Top5List> {
    const sequencer = changes[year] ??= new OptimisticSequencer()
    const known = lists.value[year]
    const { id, before } = sequencer.begin(known ?? { books: [], candidates: [], saved: false }, change)
    if (known) lists.value[year] = { ...known, ...change }
    try {
      const answer = await send()
      return lists.value[year] = sequencer.resolve(id, lists.value[year] ?? answer, answer)
    } catch (error) {
      const current = lists.value[year]
      if (current) lists.value[year] = sequencer.reject(id, current, before)
      throw error
    }
  }

  async function load(year: number, force = false): Promise<Top5List> {
    const known = lists.value[year]
    return known && !force ? known : request(year, {}, () => ask(() => apiRequest<Top5List>(`/top5/${year}`)))
  }

  async function save(year: number, books: BookBrief[]): Promise<Top5List> {
    const body = { userBookIds: books.map(book => book.userBookId) }
    const list = await request(year, { books, saved: true }, () =>
      inOrder(() => apiRequest<Top5List>(`/top5/${year}`, { method: 'PUT', body }).finally(outdate)))
    delete reviews.value[year]
    return list
  }

  async function loadReview(year: number, force = false): Promise<YearReview> {
    const known = reviews.value[year]
    if (known && !force) return known
    return reviews.value[year] = await ask(() => apiRequest(`/stats/year-review?year=${year}&today=${dayKey()}`))
  }

  return { lists, reviews, load, save, loadReview }
})
