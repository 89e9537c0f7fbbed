import { genres, type MainGenre } from '@contract/keys'

/** The order of genres with equal shares. */
export const genreOrder: readonly MainGenre[] = [...genres, 'other']

export interface Share<Key> {
  key: Key
  count: number
  percent: number
}

export function countBy<T, Key>(items: readonly T[], keyOf: (item: T) => Key): Map<Key, number> {
  const counts = new Map<Key, number>()
  for (const item of items) counts.set(keyOf(item), (counts.get(keyOf(item)) ?? 0) + 1)
  return counts
}

/** The main genres of books, largest first. */
export function genreShares(books: readonly { genre: MainGenre }[]): Share<MainGenre>[] {
  return sharesFromCounts(countBy(books, book => book.genre), genreOrder)
}

/** Whole percentages, largest first. To sum to 100, those with the largest remainders are rounded up, others down. */
export function sharesFromCounts<Key>(counts: Map<Key, number>, order: readonly Key[]): Share<Key>[] {
  const total = [...counts.values()].reduce((sum, count) => sum + count, 0)
  const shares = [...counts]
    .map(([key, count]) => ({ key, count, percent: Math.floor(100 * count / total) }))
    .sort((a, b) => b.count - a.count || order.indexOf(a.key) - order.indexOf(b.key))
  const lostByRounding = 100 - shares.reduce((sum, { percent }) => sum + percent, 0)
  const remainder = ({ count }: Share<Key>) => 100 * count % total
  const byLargestRemainder = shares.toSorted((a, b) => remainder(b) - remainder(a))
  for (const share of byLargestRemainder.slice(0, lostByRounding)) share.percent++
  return shares
}
