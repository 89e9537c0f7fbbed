/*
 * Checks arrow key moves and the conversion between layout indexes and picture slots, mostly in a
 * skin whose decoration hides slots, so that the two numberings differ.
 */
import { expect, test } from 'vitest'
import { nearestSlot, slotNeighbour, slotPosition } from './bookcaseSlots'

test.for([
  ['roman', 0, 'down', 1, 4],
  ['roman', 4, 'up', 1, 1],
  ['roman', 0, 'up', 1, null],
  ['roman', 0, 'left', 1, null],
  ['roman', 11, 'right', 1, null],
  ['roman', 11, 'right', 2, 12],
  ['basis', 14, 'down', 2, 19],
  ['basis', 14, 'down', 1, null],
  ['basis', 19, 'up', 2, 14],
] as const)('in the bookcase "%s", moving from slot %i %s with %i cases leads to slot %j', ([skin, index, direction, cases, target]) => {
  expect(slotNeighbour(skin, true, index, direction, cases)).toBe(target)
})

test('finds the slot for a layout index, and the slot nearest to a point in the picture', () => {
  // Twelve slots are usable, so index 11 is slot 14, while 16 is the fifth usable slot of the
  // second case, slot 6.
  expect(slotPosition('roman', true, 11)).toEqual({ c: 1, s: 3, p: 5 })
  expect(slotPosition('roman', true, 16)).toEqual({ c: 2, s: 2, p: 1 })
  expect([nearestSlot('roman', false, 82, 33), nearestSlot('roman', true, 82, 33)]).toEqual([4, 3])
})
