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
  const itemsBySlot = new Map<number, Item>()
  const unplacedItems: Item[] = []
  let slotCount = 0
  for (const item of items) {
    const { position: slot } = item
    const hasOwnSlot = slot !== null && slot >= 0 && !itemsBySlot.has(slot)
    if (hasOwnSlot) {
      itemsBySlot.set(slot, item)
      slotCount = Math.max(slotCount, slot + 1)
    } else {
      unplacedItems.push(item)
    }
  }

  const newestFirst = sortNewestFirst(unplacedItems)
  const isArranged = itemsBySlot.size > 0
  const appendedItems = isArranged ? newestFirst.reverse() : newestFirst
  for (const item of appendedItems) itemsBySlot.set(slotCount++, item)
  return Array.from({ length: slotCount }, (_, slot) => itemsBySlot.get(slot) ?? null)
}

/** Sorts copies of the fields, since reading them from thousands of reactive books again and again is slow. */
function sortNewestFirst<Item extends PlacedBook>(items: Item[]): Item[] {
  return items.map(item => ({ item, id: item.id, createdAt: item.createdAt }))
    .sort((a, b) => compareText(b.createdAt, a.createdAt) || compareText(a.id, b.id))
    .map(({ item }) => item)
}

/** Swaps a book with the content of the target slot. A target beyond the end extends the list. */
export function swapIntoSlot<Item extends { id: Id }>(
  layout: FlatLayout<Item>, id: Id, target: number,
): FlatLayout<Item> {
  const currentSlot = layout.findIndex(item => item?.id === id)
  if (currentSlot < 0 || target < 0) return layout
  const newLayout = [...layout]
  while (newLayout.length <= target) newLayout.push(null)
  const targetItem = newLayout[target] ?? null
  newLayout[target] = newLayout[currentSlot] ?? null
  newLayout[currentSlot] = targetItem
  while (newLayout.length && newLayout.at(-1) === null) newLayout.pop()
  return newLayout
}

function compareText(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}
