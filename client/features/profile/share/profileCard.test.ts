/*
 * Checks the scale and the gap of the profile card's layout at three heights, with and without
 * covers.
 */
import { expect, test } from 'vitest'
import { profileLayout } from './profileCard'

// For 450 with covers, the scale is (450 - 22 - 66 - 3 * 14) / 359 = 0.8914.
test.for([
  [640, true, 1, 64.33],
  [640, false, 1, 148.5],
  [450, true, 0.8914, 14],
  [450, false, 1, 53.5],
  [360, true, 0.6407, 14],
  [360, false, 0.9569, 14],
] as const)('the content fits on a profile card with a height of %i (with covers: %s)', ([height, hasCovers, scale, gap]) => {
  const layout = profileLayout(height, hasCovers)
  expect(layout.scale).toBeCloseTo(scale, 4)
  expect(layout.gap).toBeCloseTo(gap, 2)
})
