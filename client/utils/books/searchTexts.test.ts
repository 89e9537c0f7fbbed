/*
 * Checks the helpers of the book search: the list of recent searches, the ranking of authors, the
 * page query and the recognition of ISBNs.
 */
import { expect, test } from 'vitest'
import type { Book } from '@contract/records'
import { addRecentSearch, isIsbn, searchRouteQuery, topAuthors } from './searchTexts'

test('keeps each recent search once, the latest first', () => {
  expect(addRecentSearch(['emma', 'dune', 'c', 'd', 'e', 'f'], ' Dune ')).toEqual(['Dune', 'emma', 'c', 'd', 'e', 'f'])
  // A seventh search pushes out the oldest, as the list holds six by default.
  expect(addRecentSearch(['a1', 'b', 'c', 'd', 'e', 'f'], 'new')).toEqual(['new', 'a1', 'b', 'c', 'd', 'e'])
  expect(addRecentSearch(['emma'], 'Emma Donoghue')).toEqual(['Emma Donoghue', 'emma'])
  // One letter is left after trimming, which is too short to keep.
  expect(addRecentSearch(['emma'], ' x ')).toEqual(['emma'])
})

test('returns the authors with the most results', () => {
  // Each letter of `names` becomes one author, so 'ab' is a book by two.
  const book = (names: string, myStatus: Book['myStatus'] = null) =>
    ({ authors: [...names].map(name => ({ id: name, name })), myStatus }) as Book
  // Authors with equal counts keep the order in which they were found, so c takes the third place
  // and d is cut off.
  expect(topAuthors([book('c'), book('ab'), book('b', 'read'), book('a'), book('d')]))
    .toEqual([['a', 2, 0], ['b', 2, 1], ['c', 1, 0]].map(([id, books, inShelf]) => ({ id, name: id, books, inShelf })))
})

test('removes the open book from the URL when the search changes', () => {
  expect(searchRouteQuery('dune', { q: 'dune', book: '1', tab: 'x' })).toEqual({ q: 'dune', book: '1' })
  expect(searchRouteQuery('dune', { q: 'du', book: '1' })).toEqual({ q: 'dune' })
})

test.for([
  ['978-0-14-143958-7', true], ['0 14 143958 x', true], ['978014143958', false], ['emma', false],
] as const)('%s looks like an ISBN: %s', ([text, is]) => expect(isIsbn(text)).toBe(is))
