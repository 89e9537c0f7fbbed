/*
 * Checks how finished books are distributed over the slots of a challenge board, without a
 * database. `boardOf` turns a challenge into slots, and `fillBoard` assigns books to them,
 * starting from the reader's manual picks. The last test asks `slotKeysFor` directly which slots a
 * single book fits.
 */
import { expect, test } from 'vitest'
import type { BingoPrompt } from '@contract/keys'
import type { BoardBook } from './boardBooks'
import { boardOf, fillBoard } from './boards'
import type { StoredChallenge } from './storedChallenges'

const challenge = (parts: Partial<StoredChallenge>): StoredChallenge => ({
  id: 'c', kind: 'genre', year: 2025, template: null, season: null, custom: null, skipArticles: true, isArchived: false,
  createdAt: '2025-01-01T12:00:00.000Z', picks: {}, goal: null, locale: null, joinedOn: '2024-01-01',
  ...parts,
})

const book = (id: string, parts: Partial<BoardBook> = {}): BoardBook => ({
  id, title: id, languages: [], finishedOn: '2025-03-03', days: null, pages: 0, format: 'paper', genre: 'crime', genres: ['crime'],
  firstPublished: 2019, coverColour: 'green', isReread: false, wasOnTbr: false, isFriendTip: false, isNightRead: false,
  isNewAuthor: false, isPrivate: false, ...parts,
})

// Newest first.
const books = [book('third', { genre: 'horror' }), book('second'), book('first')]

// Picks map slots to book ids, and "!" marks a book placed by hand. In the third case "first" is
// picked for romance, so "second" takes crime, and the unknown book "x" leaves poetry empty.
test.each<[string, Record<string, string>, Record<string, string>]>([
  ['the first finished of several books that fit fills the slot', {}, { crime: 'first', horror: 'third' }],
  ['a manual pick fills its slot even if other books fit better', { crime: 'third' }, { crime: 'third!' }],
  ['a manual pick leaves the slot that the book would fill automatically to others', { poetry: 'x', romance: 'first' }, { romance: 'first!', crime: 'second', horror: 'third' }],
  ['a manual pick frees its slot if the book no longer counts', { crime: 'gone' }, { crime: 'first', horror: 'third' }],
])('fills the slots of a board: %s', (_, picks, expected) => {
  const filledSlots = fillBoard(boardOf(challenge({})), picks, books)
  expect(Object.fromEntries([...filledSlots].map(([key, { bookId, byHand }]) => [key, bookId + (byHand ? '!' : '')]))).toEqual(expected)
})

test('a book that the reader didn’t place moves to another square if a second book fits only its square', () => {
  const board = boardOf(challenge({ kind: 'bingo', template: 'classic' }))
  // Looks up the prompt of a square, since `fillBoard` returns its results by slot key.
  const promptOf = (key: string) => board.slots.find(slot => slot.key === key)?.prompt
  const read = [
    book('third', { pages: 600 }), book('second', { genres: ['fantasy'], pages: 600 }),
    book('first', { genres: ['fantasy'], format: 'audio' }),
  ]
  const promptsByBook = (picks = {}) =>
    Object.fromEntries([...fillBoard(board, picks, read)].map(([key, { bookId }]) => [bookId, promptOf(key)]))
  // "third" fits only `pages_500` of these three squares, so "second" has to take `fantasy`, which
  // in turn moves "first" to `audiobook`.
  expect(promptsByBook()).toEqual({ first: 'audiobook', second: 'fantasy', third: 'pages_500' })
  const fantasy = board.slots.find(({ prompt }) => prompt === 'fantasy')?.key ?? ''
  // "first" is now fixed on `fantasy`, so "second" takes `pages_500`, and "third" gets no square
  // and is missing from the result.
  expect(promptsByBook({ [fantasy]: 'first' })).toEqual({ first: 'fantasy', second: 'pages_500' })
})

// Each row has a book that fits and one that just fails. Exactly 500 pages are not enough, 0 pages
// mean an unknown length rather than a short book, and in 2025 a book from 1925 is not yet old
// enough for `century`.
test.each<[BingoPrompt, Partial<BoardBook>, Partial<BoardBook>]>([
  ['pages_500', { pages: 501 }, { pages: 500 }],
  ['short_book', { pages: 199 }, { pages: 0 }],
  ['one_day', { days: 1 }, { days: 2 }],
  ['century', { firstPublished: 1924 }, { firstPublished: 1925 }],
  ['season_title', { title: 'The Last Winter' }, { title: 'The Last Summer' }],
  ['cozy', { genres: ['crime', 'feelgood'] }, { genres: ['crime'] }],
])('the square %s accepts only books that fit', (prompt, fitting, other) => {
  // The season matters for `season_title`: on a winter board, "Winter" in a title counts and
  // "Summer" doesn't.
  const { slots, slotKeysFor } = boardOf(challenge({ kind: 'bingo', template: 'season', season: 'winter' }))
  const key = slots.find(slot => slot.prompt === prompt)?.key
  expect([fitting, other].map(parts => slotKeysFor(book('a', parts)).includes(key ?? ''))).toEqual([true, false])
})
