/*
 * Checks popoverPlace in a window of 800 by 600 pixels. Each row gives the left and top of the
 * anchor, the width and height of the popover, and the expected edges and animation origin.
 */
import { expect, test } from 'vitest'
import { popoverPlace } from './popoverPlace'

const window = { width: 800, height: 600 }

/** Returns an anchor of 100 by 40 pixels. */
const anchorAt = (left: number, top: number) => ({ left, top, right: left + 100, bottom: top + 40 })

// The second and third rows lie on either side of a limit. An anchor at 344 ends at 384 and leaves
// 216 pixels below, exactly 200 plus a gap of 8 on both sides. At 345 one pixel is missing, so the
// popover opens above, 600 - 345 + 8 = 263 pixels from the bottom.
test.for([
  ['below its anchor, aligned with the left edge', [100, 100], [320, 200], { top: 148, left: 100, origin: 'top left' }],
  ['below if it just fits there', [100, 344], [320, 200], { top: 392, left: 100, origin: 'top left' }],
  ['above if it doesn\'t fit below', [100, 345], [320, 200], { bottom: 263, left: 100, origin: 'bottom left' }],
  ['over an anchor in the upper half if it fits on neither side', [100, 200], [320, 500], { bottom: 8, left: 100, origin: 'top left' }],
  ['over an anchor in the lower half if it fits on neither side', [100, 400], [320, 500], { top: 8, left: 100, origin: 'bottom left' }],
  ['inside the window if its anchor is below the window', [100, 700], [320, 200], { bottom: 8, left: 100, origin: 'bottom left' }],
  ['aligned with the right edge near the right of the window', [500, 100], [320, 200], { top: 148, right: 200, origin: 'top right' }],
  ['16 pixels from the left edge of the window', [4, 100], [320, 200], { top: 148, left: 16, origin: 'top left' }],
  ['16 pixels from the right edge of the window', [695, 100], [320, 200], { top: 148, right: 16, origin: 'top right' }],
  ['16 pixels from the left edge if it\'s too wide to align with its anchor', [100, 100], [700, 200], { top: 148, right: 84, origin: 'top right' }],
  ['16 pixels from the right edge if it\'s wider than the window', [100, 100], [900, 200], { top: 148, right: 16, origin: 'top right' }],
] as const)('a popover opens %s', ([, [left, top], [width, height], place]) => {
  expect(popoverPlace({ anchor: anchorAt(left, top), width, height, window })).toEqual(place)
})
