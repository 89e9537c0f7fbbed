/*
 * Runs backTarget on a table of previous page, requested target and expected result, where null
 * stands for a step back in the history and a string for the page to open instead.
 */
import { expect, test } from 'vitest'
import { backTarget } from './backTarget'

test.for([
  ['/settings', '/settings', null],
  ['/settings?from=home', '/settings', null],
  ['/settings#end', '/settings', null],
  ['/search?q=a', '/search?q=a', null],
  ['/search?q=b', '/search?q=a', '/search?q=a'],
  ['/settings/privacy', '/settings', '/settings'],
  [null, '/settings', '/settings'],
  ['/book/7', undefined, null],
  [null, undefined, '/home'],
] as const)('with %s as the previous page, a back button to %s navigates to %s', ([previous, target, place]) => {
  expect(backTarget(previous, target)).toBe(place)
})
