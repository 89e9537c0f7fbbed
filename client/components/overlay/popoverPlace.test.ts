import { expect, test } from 'vitest'
import { popoverPlace } from './popoverPlace'

const window = { width: 800, height: 600 }

/** An anchor of 100 by 40 pixels. */
const anchorAt = (left: number, top: number) => ({ left, top, right: left + 100, bottom: top + 40 })

test.for([
  ['below, from its left edge', [100, 100], 200, { top: 148, left: 100, origin: 'top left' }],
  ['just fits below', [100, 344], 200, { top: 392, left: 100, origin: 'top left' }],
  ['above when it does not fit below', [100, 345], 200, { bottom: 263, left: 100, origin: 'bottom left' }],
  ['below when there is more room, though too little', [100, 200], 500, { top: 248, left: 100, origin: 'top left' }],
  ['from its right edge near the right', [500, 100], 200, { top: 148, right: 200, origin: 'top right' }],
  ['clear of the left edge', [4, 100], 200, { top: 148, left: 16, origin: 'top left' }],
  ['clear of the right edge', [695, 100], 200, { top: 148, right: 16, origin: 'top right' }],
] as const)('a popover stands %s', ([, [left, top], height, place]) => {
  expect(popoverPlace({ anchor: anchorAt(left, top), width: 320, height, window })).toEqual(place)
})
