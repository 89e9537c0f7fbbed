/*
 * Keeps the top five lists and the yearly reviews, both by year, and saves a new order. A save
 * shows the order at once, then settles on the server's list or rolls back.
 */
import { defineStore } from 'pinia'
import type { BookBrief, Top5List } from '@contract/records'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, booksImported } from './events'
import { serverRecords } from './serverRecord'
import { retryOnce } from './withIdempotencyKey'

/** The reader's top five books of each year, and the year in review, which includes them. */
export const useTop5Store = defineStore('top5', () => {
  const lists = serverRecords((year: number) => call('GET /top5/:year', { params: { year } }))
  const reviews = serverRecords((year: number) =>
    call('GET /stats/year-review', { query: { year, today: dayKey() } }))

  // Both caches depend on the reader's books, so they react alike: a change leaves the old data
  // visible until the next load, while a removal or an import drops it.
  for (const { invalidate, clear } of [lists, reviews]) {
    booksChanged.on(invalidate)
    bookRemoved.on(clear)
    booksImported.on(clear)
  }

  async function save(year: number, books: BookBrief[]): Promise<Top5List> {
    // The order of the ids is the ranking. Each request carries the whole list, so sending it
    // twice gives the same result.
    const body = { userBookIds: books.map(book => book.userBookId) }
    const send = () => retryOnce(() => call('PUT /top5/:year', { params: { year }, body }))
    const list = await lists.change(year, { books, saved: true }, send)
    // Reached only after a successful save. A failed one throws above and leaves the reviews
    // alone, as their top five hasn't changed.
    reviews.clear()
    return list
  }

  return {
    lists: lists.values, load: lists.load, save,
    reviews: reviews.values, reviewsFailed: reviews.failed, loadReview: reviews.load,
  }
})
