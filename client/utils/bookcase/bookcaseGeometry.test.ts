/*
 * Checks the picture data of the bookcase skins and the sizes calculated from it. The first two
 * tests read the real geometry of each skin, so a changed picture or decoration can require new
 * numbers here. The size tests pass plain pixel values and need no browser.
 */
import { expect, test } from 'vitest'
import { bookcaseSkins, isSkinId, skinIds } from '../../../contract/bookcases'
import { caseSize, caseWidthForWindow, usableSlots } from './bookcaseGeometry'

test('every bookcase picture has fifteen slots in order and three name plates', () => {
  for (const skin of skinIds) {
    const { slots, plates } = bookcaseSkins[skin]
    expect(slots, skin).toHaveLength(15)
    expect(plates, skin).toHaveLength(3)
    slots.forEach((slot, index) => {
      const next = slots[index + 1]
      // The fifth slot of a shelf is skipped, because the next index starts a new shelf at the
      // left.
      if (next && index % 5 < 4) expect(next.x, `${skin} ${index}`).toBeGreaterThanOrEqual(slot.x + slot.w)
      expect(plates[Math.floor(index / 5)]?.y, `${skin} ${index}`).toBeGreaterThan(slot.y + slot.h)
    })
  }
})

test('blocks the slots behind the decoration only while it is shown', () => {
  const free = (showDecor: boolean) => skinIds.map(skin => usableSlots(bookcaseSkins[skin], showDecor).length)
  expect(free(true)).toEqual([15, 12, 15, 15, 13, 13, 15, 14, 14, 14])
  expect(free(false)).toEqual(Array(10).fill(15))
  expect(usableSlots(bookcaseSkins.roman, true)).toEqual([0, 1, 2, 3, 6, 7, 8, 10, 11, 12, 13, 14])
})

test.each([
  [[300], { w: 300, h: 484 }],
  [[500], { w: 398, h: 642 }],
  [[500, 500], { w: 309, h: 499 }],
  [[-20], { w: 0, h: 0 }],
])('fits a case into an area of %j px', ([width = 0, height], size) => {
  expect(caseSize(width, height)).toEqual(size)
})

test.each([
  [390, 844, 358],
  [430, 932, 398],
  [1024, 768, 334],
  [1280, 800, 460],
])('a window of %i x %i px shows a case of %i px', (width, height, size) => {
  // At 1280 x 800 the height decides: (800 - 56) / 1.614 is 460.9, rounded down, though 608 px of
  // width remain.
  expect(caseWidthForWindow(width, height)).toBe(size)
})

test('accepts only the exact names of skins', () => {
  // Plain objects inherit `toString`, so a lookup with `in` would accept it.
  expect(['basis', 'Basis', '', 'toString', undefined].map(isSkinId)).toEqual([true, false, false, false, false])
})
