import type { Id, Instant } from './records/values'

// A manually arranged shelf is a flat list of slots, null for an empty one. Client and server use the same functions,
// so that they always agree on the order.

export type FlatLayout<Item> = (Item | null)[]

export interface PlacedBook {
  id: Id
  position: number | null
  createdAt: Instant
}

/** Returns the books by slot. Books without a slot come after the last one. */
export function manualSlotOrder<Item extends PlacedBook>(items: readonly Item[]): FlatLayout<Item> {
  const places = new Map<number, Item>()
  const loose: { item: Item, id: Id, createdAt: Instant }[] = []
  let length = 0
  for (const item of items) {
    const { position } = item
    if (position === null || position < 0 || places.has(position)) {
      loose.push({ item, id: item.id, createdAt: item.createdAt })
    } else {
      places.set(position, item)
      length = Math.max(length, position + 1)
    }
  }

  loose.sort((a, b) => compareText(b.createdAt, a.createdAt) || compareText(a.id, b.id))
  if (places.size) loose.reverse()
  for (const { item } of loose) places.set(length++, item)
  return Array.from({ length }, (_, place) => places.get(place) ?? null)
}

/** Swaps a book with the content of the target slot. A target beyond the end extends the list. */
export function swapIntoSlot<Item extends { id: Id }>(
  layout: FlatLayout<Item>, id: Id, target: number,
): FlatLayout<Item> {
  const from = layout.findIndex(item => item?.id === id)
  if (from < 0 || target < 0) return layout
  const next = [...layout]
  while (next.length <= target) next.push(null)
  ;[next[from], next[target]] = [next[target] ?? null, next[from] ?? null]
  while (next.length && next.at(-1) === null) next.pop()
  return next
}

function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
