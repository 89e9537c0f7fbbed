/** Returns a copy of the list with one item moved. */
export function moveListItem<Item>(list: readonly Item[], from: number, to: number): Item[] {
  const moved = [...list]
  if (from < 0 || from >= list.length) return moved
  moved.splice(Math.max(0, to), 0, ...moved.splice(from, 1))
  return moved
}

/** Returns the index at which a dragged row would be dropped. */
export function dragTargetIndex(from: number, dy: number, rowHeight: number, count: number): number {
  return rowHeight <= 0 ? from : Math.min(count - 1, Math.max(0, from + Math.round(dy / rowHeight)))
}
