import { expect, test } from 'vitest'
import { boldMark, peakMonths, splitBold, yearOverYear } from './yearReview'

test.for([[5, 0, 'none', 0], [5, 5, 'same', 0], [8, 5, 'more', 3], [4, 5, 'fewer', 1]] as const)(
  '%i books after %i', ([now, before, key, n]) => expect(yearOverYear(now, before)).toEqual({ key, n }),
)

test('months of equal height stand out together', () => {
  expect(peakMonths([0, 3, 1, 3])).toEqual([2, 4])
  expect(peakMonths([0, 0, 0])).toEqual([])
})

test('bold words keep their place in any language', () => {
  expect(splitBold(`Das sind ${boldMark('900 Seiten')} und ${boldMark('30 Stunden')}.`)).toEqual([
    { text: 'Das sind ', bold: false },
    { text: '900 Seiten', bold: true },
    { text: ' und ', bold: false },
    { text: '30 Stunden', bold: true },
    { text: '.', bold: false },
  ])
})
