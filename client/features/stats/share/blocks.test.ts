/*
 * Checks the top of each block that `blockOffsets` returns, for stacks with room to spare and for
 * one higher than its area.
 */
import { expect, test } from 'vitest'
import { blockOffsets } from './blocks'

test.each([
  ['spare height widens the gaps', 640, [200, 200, 90], [70, 300, 530]],
  ['gaps grow only to 60, and the blocks are centred', 640, [50, 50], [265, 375]],
  ['without spare height, the gaps are 8', 360, [150, 150], [62, 220]],
  ['a single block is centred', 450, [68], [212]],
])('distributes the blocks on a share image: %s', (_, height, heights, places) => {
  expect(blockOffsets(height, heights)).toEqual(places)
})
