import { expect, test } from 'vitest'
import { blockOffsets } from './blocks'

test.each([
  ['spreads spare height over the gaps between blocks', 640, [200, 200, 90], [70, 300, 530]],
  ['limits the gaps between blocks to 60, and centres the blocks', 640, [50, 50], [265, 375]],
  ['places blocks without spare height at the top, with gaps of 8', 360, [150, 150], [62, 220]],
  ['centres a single block', 450, [68], [212]],
])('%s', (_, height, heights, places) => {
  expect(blockOffsets(height, heights)).toEqual(places)
})
