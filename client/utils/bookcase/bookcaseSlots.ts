import { bookcaseSkins, type SkinId, type SlotBox } from '@contract/bookcases'
import { usableSlots } from './bookcaseGeometry'

// A flat layout numbers the usable slots of all cases. These functions convert between such a layout index and the slot
// in the picture.

const shelvesPerCase = 3
const slotsPerShelf = 5

export const shelfOfSlot = (slot: number): number => Math.floor(slot / slotsPerShelf)

/** Returns the usable slots in the order of the layout. */
export const caseSlots = (skin: SkinId, showDecor: boolean): number[] => usableSlots(bookcaseSkins[skin], showDecor)

export function layoutIndex(skin: SkinId, showDecor: boolean, caseIndex: number, slot: number): number {
  const slots = caseSlots(skin, showDecor)
  return caseIndex * slots.length + slots.indexOf(slot)
}

function caseAndSlot(slots: number[], index: number): [caseIndex: number, slot: number] {
  return [Math.floor(index / slots.length), slots[index % slots.length] ?? 0]
}

/** Returns the numbers of the case, the shelf and the position on it, each starting at 1. */
export function slotPosition(skin: SkinId, showDecor: boolean, index: number): { c: number, s: number, p: number } {
  const slots = caseSlots(skin, showDecor)
  const [caseIndex, slot] = caseAndSlot(slots, index)
  const shelf = shelfOfSlot(slot)
  const slotsOnShelf = slots.filter(other => shelfOfSlot(other) === shelf)
  return { c: caseIndex + 1, s: shelf + 1, p: slotsOnShelf.indexOf(slot) + 1 }
}

export type Direction = 'left' | 'right' | 'up' | 'down'

/** Returns the layout index to which an arrow key moves a book, or null at the beginning and end of the bookcase. */
export function slotNeighbour(
  skin: SkinId, showDecor: boolean, index: number, direction: Direction, caseCount: number,
): number | null {
  const slots = caseSlots(skin, showDecor)
  const step = direction === 'left' || direction === 'up' ? -1 : 1
  const staysOnShelf = direction === 'left' || direction === 'right'
  if (staysOnShelf) {
    const newIndex = index + step
    const isInBookcase = newIndex >= 0 && newIndex < caseCount * slots.length
    return isInBookcase ? newIndex : null
  }

  // The shelves are numbered over all cases: the one below the bottom shelf is the top shelf of the next case.
  const [caseIndex, slot] = caseAndSlot(slots, index)
  const newShelfOverall = caseIndex * shelvesPerCase + shelfOfSlot(slot) + step
  if (newShelfOverall < 0 || newShelfOverall >= caseCount * shelvesPerCase) return null

  const newCaseIndex = Math.floor(newShelfOverall / shelvesPerCase)
  const newShelfInCase = newShelfOverall % shelvesPerCase
  const { x } = centreOf(skin, slot)
  const slotsOnNewShelf = slots.filter(other => shelfOfSlot(other) === newShelfInCase)
  const newSlot = closest(slotsOnNewShelf, other => Math.abs(centreOf(skin, other).x - x))
  return layoutIndex(skin, showDecor, newCaseIndex, newSlot)
}

/** Returns the slot whose centre is closest to a point, given in percent of the picture. */
export function nearestSlot(skin: SkinId, showDecor: boolean, x: number, y: number): number {
  return closest(caseSlots(skin, showDecor), slot => {
    const centre = centreOf(skin, slot)
    return Math.hypot(centre.x - x, centre.y - y)
  })
}

function centreOf(skin: SkinId, slot: number): { x: number, y: number } {
  const { x, y, w, h } = bookcaseSkins[skin].slots[slot] as SlotBox
  return { x: x + w / 2, y: y + h / 2 }
}

/** Returns the first slot with the smallest distance. */
function closest(slots: number[], distance: (slot: number) => number): number {
  return slots.reduce((best, slot) => distance(slot) < distance(best) ? slot : best)
}
