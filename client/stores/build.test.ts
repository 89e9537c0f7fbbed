/*
 * Runs contractCheck for a page that expects contract 1, against numbers below, equal to and above
 * it, and against answers that hold no number at all.
 */
import { expect, test } from 'vitest'
import { contractCheck } from './build'

test.for([
  [{ contract: 1 }, { state: 'ok' }],
  [{ contract: 0 }, { state: 'older', server: 0, page: 1 }],
  [{ contract: 2 }, { state: 'newer', server: 2, page: 1 }],
  [{ contract: '1' }, { state: 'unknown' }],
  [{}, { state: 'unknown' }],
  [null, { state: 'unknown' }],
])('compares the API version of the page with the response %j', ([answer, check]) => {
  expect(contractCheck({ expectedContract: 1 }, answer as Parameters<typeof contractCheck>[1])).toEqual(check)
})
