/*
 * Checks that yearFromQuery accepts whole years from 2000 to 2100 and turns other input into
 * undefined.
 */
import { expect, test } from 'vitest'
import { yearFromQuery } from './useGoals'

test.for([
  ['2000', 2000], ['2100', 2100], ['1999', undefined], ['2101', undefined], ['2024.5', undefined], ['next', undefined],
  [undefined, undefined],
])('the year %s in the address means %s', ([text, year]) => {
  expect(yearFromQuery(text)).toBe(year)
})
