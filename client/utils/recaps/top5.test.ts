/*
 * Checks how books are placed in a top 5, where a dragged row lands, and how years and ratings are
 * read or shown.
 */
import { expect, test } from 'vitest'
import type { BookBrief } from '@contract/records'
import { dragTargetIndex, parseYearParam, placeInTop5, ratingText } from './top5'

const books = (ids: string) => [...ids].map(userBookId => ({ userBookId }) as BookBrief)

// Without an index, a listed book is taken out first, which makes room for it at the end. An index
// past the end, such as 7, also appends. At index 3, `b` and `d` swap places.
test.for([
  ['abcde', 'f', null, 'abcde'],
  ['abcde', 'b', null, 'acdeb'],
  ['abc', 'f', 7, 'abcf'],
  ['abcde', 'b', 3, 'adcbe'],
  ['abcde', 'f', 2, 'abfde'],
] as const)('in the top 5 "%s", placing the book "%s" at index %s results in "%s"', ([before, book, index, after]) => {
  const placed = placeInTop5(books(before), { userBookId: book } as BookBrief, index)
  expect(placed.map(({ userBookId }) => userBookId).join('')).toBe(after)
})

test.for([[2, -130, 100, 1], [0, -300, 100, 0], [3, 900, 100, 4], [2, 90, 0, 2]] as const)(
  'row %i, dragged by %i px in a list with rows of %i px, is dropped at %i', ([from, dy, height, to]) => {
    expect(dragTargetIndex(from, dy, height, 5)).toBe(to)
  },
)

// If the value is a list, its first entry counts. The number 2025 is refused because only strings
// are parsed.
test.for([['2025', 2025], [['2024', '2025'], 2024], ['1899', null], ['2201', null], ['2025a', null], [2025, null]] as const)(
  'parses the year in the path of a page: %j', ([value, year]) => expect(parseYearParam(value)).toBe(year),
)

test('shows ratings with one decimal at most, and nothing without a rating', () => {
  expect([ratingText(4.25, 'en'), ratingText(4.5, 'de'), ratingText(0, 'en'), ratingText(null, 'en')])
    .toEqual(['★ 4.3', '★ 4,5', '★ 0', null])
})
