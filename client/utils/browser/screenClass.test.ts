/*
 * Checks the widths on both sides of each threshold, where the size class changes.
 */
import { expect, test } from 'vitest'
import { screenClassOf } from './screenClass'

test.for([[699, 'phone'], [700, 'tablet'], [1099, 'tablet'], [1100, 'wide']] as const)('a window of %i px has the size class "%s"', ([width, name]) => {
  expect(screenClassOf(width)).toBe(name)
})
