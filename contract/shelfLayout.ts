import type { Id, Instant } from './records/values'

// A shelf tab arranged by hand is one flat list, place after place; null is an empty place. The page that moves a book,
// its undo and the server all compute with these functions, so that they cannot disagree.

export type FlatLayout<Item> = (Item | null)[]

export interface PlacedBook {
  id: Id
  position: number | null
  createdAt: Instant
}

/** The stored places as a flat list, books without a place behind the last placed one. */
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

/** Exchanges a book with whatever stands at the target; a target beyond the end lengthens the list. */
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
