/** Returns a copy of the list with one item moved. */
export function moveListItem<Item>(list: readonly Item[], from: number, to: number): Item[] {
  const reordered = [...list]
  if (from < 0 || from >= list.length) return reordered
  const movedItems = reordered.splice(from, 1)
  reordered.splice(Math.max(0, to), 0, ...movedItems)
  return reordered
}

/** Returns the index at which a dragged row would be dropped. */
export function dragTargetIndex(from: number, dy: number, rowHeight: number, count: number): number {
  if (rowHeight <= 0) return from
  const target = from + Math.round(dy / rowHeight)
  return Math.min(count - 1, Math.max(0, target))
}
