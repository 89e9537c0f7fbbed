/*
 * Checks the number formats against the runtime's own language data, including the invisible kinds
 * of spaces.
 */
import { expect, test } from 'vitest'
import { formatCount, formatPercent, formatOneDecimal, parseTypedNumber, formatUpToOneDecimal } from './numbers'

// Polish leaves four digits ungrouped, whereas Spanish would too without the forced grouping.
test.each([
  ['en', '1,234', '4.0', '4.5', '40%'],
  ['de', '1.234', '4,0', '4,5', '40\u00A0%'],
  ['es', '1.234', '4,0', '4,5', '40\u00A0%'],
  ['fr', '1\u202F234', '4,0', '4,5', '40\u00A0%'],
  ['pl', '1234', '4,0', '4,5', '40%'],
])('formats figures in %s', (locale, count, whole, half, percent) => {
  expect([
    formatCount(1234, locale), formatOneDecimal(4, locale),
    formatUpToOneDecimal(4.5, locale), formatPercent(40, locale),
  ])
    .toEqual([count, whole, half, percent])
  expect(formatUpToOneDecimal(4, locale)).toBe('4')
  // Seven digits have two separators, and parsing must remove both.
  expect(parseTypedNumber(formatCount(1_234_567, locale))).toBe(1_234_567)
})
