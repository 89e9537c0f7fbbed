/*
 * Checks the filters, the sort orders and the year choices of the book list on small samples. A
 * sample names just the fields that its case needs, and lists of books are compared by title, so
 * the expected arrays also fix the order.
 */
import { expect, test } from 'vitest'
import type { UserBook } from '@contract/records'
import { countFilters, filterBooks, noFilters, sortBooks, yearsIn, type ListFilters, type ListSort } from './bookList'

interface Sample extends Partial<UserBook> {
  title?: string
  author?: string
}

/**
 * `fields` comes after the defaults and overrides them, while title and author go into the nested
 * `book`. The title is also the id.
 */
const sample = ({ title = '', author, ...fields }: Sample) => ({
  id: title, genres: [], rating: null, format: null, createdAt: '2026-01-01T12:00:00Z', updatedAt: '2026-01-01T12:00:00Z',
  finishedOn: '2026-01-01', ...fields, book: { title, authors: author ? [{ id: author, name: author }] : [] },
}) as unknown as UserBook

const titles = (books: UserBook[]) => books.map(({ book }) => book.title)

// Chosen genres are alternatives, but different filters must all match. The minimum is inclusive,
// so 4.5 keeps `b`, while `c` has no rating and counts as 0.
test.each<[Partial<ListFilters>, string[]]>([
  [{}, ['a', 'b', 'c', 'd']],
  [{ genres: ['horror', 'poetry'] }, ['a', 'b']],
  [{ minRating: 4.5 }, ['b', 'd']],
  [{ year: 2025 }, ['c']],
  [{ format: 'audio' }, ['d']],
  [{ genres: ['horror'], minRating: 3, year: 2026 }, ['b']],
])('the filters %o match %o', (filters, expected) => {
  const books = [
    sample({ title: 'a', genres: ['poetry'], rating: 2 }),
    sample({ title: 'b', genres: ['crime', 'horror'], rating: 4.5 }),
    sample({ title: 'c', finishedOn: '2025-12-31' }),
    sample({ title: 'd', rating: 5, format: 'audio' }),
  ]
  expect(titles(filterBooks(books, { ...noFilters(), ...filters }, 'read'))).toEqual(expected)
})

test('each chosen genre counts as a filter of its own', () => {
  expect(countFilters(noFilters())).toBe(0)
  // Two genres, a rating and a year make 4; the format is null and adds nothing.
  expect(countFilters({ genres: ['horror', 'poetry'], minRating: 3, year: 2026, format: null })).toBe(4)
})

// Ties show the finer rules. `Part 10` and `Élan` were finished on the same day, and the one
// updated later goes first. `Bo` and `bo` sort as equals, so their titles decide, with 9 before
// 10. A missing author sorts first and a missing rating last.
test.each<[ListSort, string[]]>([
  ['date', ['Part 10', 'Élan', 'Part 9', 'Zen']],
  ['added', ['Zen', 'Part 9', 'Part 10', 'Élan']],
  ['alpha', ['Élan', 'Part 9', 'Part 10', 'Zen']],
  ['author', ['Zen', 'Part 9', 'Part 10', 'Élan']],
  ['stars', ['Part 9', 'Élan', 'Zen', 'Part 10']],
])('the list can be sorted by %s', (sort, expected) => {
  const books = [
    sample({ title: 'Zen', finishedOn: '2026-01-02', rating: 3, createdAt: '2026-01-09T12:00:00Z' }),
    sample({ title: 'Part 10', author: 'Bo', finishedOn: '2026-03-01', updatedAt: '2026-03-02T12:00:00Z' }),
    sample({ title: 'Part 9', author: 'bo', finishedOn: '2026-02-01', rating: 5, createdAt: '2026-01-08T12:00:00Z' }),
    sample({ title: 'Élan', author: 'Cy', finishedOn: '2026-03-01', rating: 3 }),
  ]
  expect(titles(sortBooks(books, sort, 'read', 'en'))).toEqual(expected)
})

test('the year filter offers the years in which the books of the tab were finished or added', () => {
  const days = ['2024-05-05', '2026-05-05', '2026-01-01', null]
  const books = days.map(finishedOn => sample({ finishedOn }))
  expect(yearsIn(books, 'read')).toEqual([2026, 2024])
  // The samples share a creation date in 2026, so the finish dates play no part here.
  expect(yearsIn(books, 'tbr')).toEqual([2026])
})
