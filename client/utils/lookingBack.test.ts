/*
 * Checks the helpers for the top five, recap periods and headlines, and the comparison of years.
 * The cases are plain inputs with literal results, so they share no state and can run in any
 * order.
 */
import { expect, test } from 'vitest'
import type { BookBrief, RecapDay } from '@contract/records'
import { recapHeadline, recapPeriodKey, recapPeriodStart } from './recap'
import { dragTargetIndex, parseYearParam, placeInTop5, ratingText } from './top5'
import { boldMark, peakMonths, splitBold, yearOverYear } from './yearReview'

/**
 * Makes one book per letter. Only `userBookId` is set, so the cases can use nothing else of a
 * book.
 */
const books = (ids: string) => [...ids].map(userBookId => ({ userBookId }) as BookBrief)

// Without an index, a new book leaves a full list unchanged, and a listed one moves to the end.
// With an index, a listed book swaps places (b and d), a new one replaces the book there (c), and
// 7 in a list of three appends.
test.for([
  ['abcde', 'f', null, 'abcde'],
  ['abcde', 'b', null, 'acdeb'],
  ['abc', 'f', 7, 'abcf'],
  ['abcde', 'b', 3, 'adcbe'],
  ['abcde', 'f', 2, 'abfde'],
] as const)('into %s goes %s at %s: %s', ([before, book, index, after]) => {
  const placed = placeInTop5(books(before), { userBookId: book } as BookBrief, index)
  expect(placed.map(({ userBookId }) => userBookId).join('')).toBe(after)
})

// Row 2 dragged by -130 moves round(-1.3) = -1 rows, to 1. Row 3 would reach 12 and stops at 4,
// the last of five. A height of 0 would mean dividing by zero, so the row stays.
test.for([[2, -130, 100, 1], [0, -300, 100, 0], [3, 900, 100, 4], [2, 90, 0, 2]] as const)(
  'row %i dragged by %i of %i stands over %i', ([from, dy, height, to]) => {
    expect(dragTargetIndex(from, dy, height, 5)).toBe(to)
  },
)

// A repeated parameter counts with its first value. A number is refused even if the year is valid.
test.for([['2025', 2025], [['2024', '2025'], 2024], ['1899', null], ['2201', null], ['2025a', null], [2025, null]] as const)(
  'the year in an address: %j', ([value, year]) => expect(parseYearParam(value)).toBe(year),
)

test('ratings have one decimal at most, and nothing without a rating', () => {
  // A rating of 0 is still shown. Only null gives no text.
  expect([ratingText(4.25, 'en'), ratingText(4.5, 'de'), ratingText(0, 'en'), ratingText(null, 'en')])
    .toEqual(['★ 4.3', '★ 4,5', '★ 0', null])
})

test('periods begin on their Monday or first', () => {
  // 9 March 2025 is a Sunday, the last day of the week that began on the 3rd.
  expect([recapPeriodStart('week', '2025-03-09'), recapPeriodStart('month', '2025-03-18')])
    .toEqual(['2025-03-03', '2025-03-01'])
  expect(recapPeriodKey('2025-03-03', '2025-03-09')).toBe('2025-03-03..2025-03-09')
})

test('a recap tells what there is to tell', () => {
  const recap: RecapDay = {
    date: '2025-03-09', from: null, minutes: 119, pages: 0, sessions: 2, daysRead: 1, currentStreak: 8, books: [],
  }
  const told = (fields: Partial<RecapDay>) =>
    recapHeadline({ ...recap, ...fields }).map(({ key, value }) => `${value} ${key}`).join(', ')
  // Zero pages are left out, and 119 minutes aren't yet given in hours.
  expect(told({})).toBe('119 minutes, 2 sessions, 8 streak')
  // 125 / 60 is 2.08, shown as 2.1.
  expect(told({ minutes: 125, pages: 40, from: '2025-03-03', daysRead: 3 })).toBe('2.1 hours, 40 pages, 3 daysRead')
})

test.for([[5, 0, 'none', 0], [5, 5, 'same', 0], [8, 5, 'more', 3], [4, 5, 'fewer', 1]] as const)(
  '%i books after %i', ([now, before, key, n]) => expect(yearOverYear(now, before)).toEqual({ key, n }),
)

test('months of equal height stand out together', () => {
  // Months count from 1, so indices 1 and 3 become 2 and 4. Without any books, no month is a peak.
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
