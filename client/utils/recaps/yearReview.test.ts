/*
 * Checks the comparison with the year before, the search for the best months and the splitting of
 * marked texts.
 */
import { expect, test } from 'vitest'
import { boldMark, peakMonths, splitBold, yearOverYear } from './yearReview'

test.for([[5, 0, 'none', 0], [5, 5, 'same', 0], [8, 5, 'more', 3], [4, 5, 'fewer', 1]] as const)(
  'compares %i books with %i in the year before', ([now, before, key, n]) => expect(yearOverYear(now, before)).toEqual({ key, n }),
)

test('finds all months with the most books', () => {
  // Indexes 1 and 3 share the maximum, which gives months 2 and 4. A maximum of 0 gives no months
  // at all.
  expect(peakMonths([0, 3, 1, 3])).toEqual([2, 4])
  expect(peakMonths([0, 0, 0])).toEqual([])
})

test('finds the bold parts of a translated text', () => {
  expect(splitBold(`Das sind ${boldMark('900 Seiten')} und ${boldMark('30 Stunden')}.`)).toEqual([
    { text: 'Das sind ', bold: false },
    { text: '900 Seiten', bold: true },
    { text: ' und ', bold: false },
    { text: '30 Stunden', bold: true },
    { text: '.', bold: false },
  ])
})
