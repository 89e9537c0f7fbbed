import { expect, test } from 'vitest'
import { blockOffsets } from './blocks'

test.each([
  ['spare height widens the gaps', 640, [200, 200, 90], [70, 300, 530]],
  ['gaps end at 60, and the rest is split above and below', 640, [50, 50], [265, 375]],
  ['blocks without spare height start at the top, 8 apart', 360, [150, 150], [62, 220]],
  ['a single block is centred', 450, [68], [212]],
])('%s', (_, height, heights, places) => {
  expect(blockOffsets(height, heights)).toEqual(places)
})
