/*
 * Tests how challenge records become share content: which books count, when a challenge is
 * finished and after how many days, which covers can be chosen, and which texts appear on a given
 * day. The builders fill in complete records, so a test names only the fields it depends on.
 * Fallback texts are loaded first, because the last test compares translated strings.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { BookBrief, Challenge, SeasonChallenge } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { defaultShareBooks, maxShareCovers, resolveShareBooks, toggleShareBook } from './chosenBooks'
import { buildChallengeShare, buildSeasonShare } from './shareModel'
import { useCardContent } from './useCardContent'

beforeAll(loadFallbackTexts)
// The last test sets a fake date, which must not stay in place for whatever runs next.
afterEach(() => { vi.useRealTimers() })

const brief = (id: string, finishedOn: string | null = '2025-03-01'): BookBrief => ({
  userBookId: id, workId: id, title: id, author: null, finishedOn, rating: null, genre: 'other', pages: null, days: null,
  coverUrl: null, coverTint: null,
})
/**
 * Leaving out the day passes undefined, so the default of 1 March 2025 applies. Only an explicit
 * null makes an undated book.
 */
const book = (id: string, finishedOn?: string, shareable = true) =>
  ({ book: brief(id, finishedOn), letter: '', color: 'red' as const, shareable })
const challenge = (fields: Partial<Challenge>): Challenge => ({
  id: 'c', kind: 'count', template: null, season: null, endsOn: '2025-12-31', title: '', year: 2025, done: 0, total: 0,
  percent: 0, status: 'active', onTrack: true, lines: 0, config: { skipArticles: true }, stoppedCustomTexts: null, count: null,
  slots: [], books: [],
  ...fields,
})
/**
 * The number of books expected by today is read minus ahead, so 0 read and -3 ahead means that 3
 * were expected.
 */
const goal = (target: number | null, read: number, ahead = 0) =>
  ({ target, read, ahead, forecast: 0, onTrack: ahead >= 0, perMonth: [], latest: [] })
/**
 * Gives day 30 of the month, so February can't be used.
 */
const month = (n: number) => `2025-${String(n).padStart(2, '0')}-30`

test('a shared reading goal only counts books that others may see', () => {
  // Listed from July back to May. The second book by date reaches the target of 2, which is 30
  // June, day 181 of the year.
  const books = [7, 6, 5].map(n => book(`b${n}`, month(n)))
  expect(buildChallengeShare(challenge({ count: goal(2, 3), books })))
    .toMatchObject({ done: 3, total: 2, finished: true, finishedOn: '2025-06-30', days: 181 })

  // The July book becomes private, which leaves 2 public books where 3 are expected. That is more
  // than the tolerance of half a book, so the goal is behind.
  const partly = books.map((each, i) => ({ ...each, shareable: i > 0 }))
  expect(buildChallengeShare(challenge({ count: goal(3, 3), books: partly })))
    .toMatchObject({ done: 2, finished: false, finishedOn: null, days: null, onTrack: false })
  expect(buildChallengeShare(challenge({ books }))).toMatchObject({ done: 3, total: 0, finished: false, onTrack: true })
})

/**
 * Adds a book that is in no slot, to check that only books on the board are listed.
 */
const board = (books: ReturnType<typeof book>[], fields: Partial<Challenge> = {}) => challenge({
  kind: 'bingo', books: [...books, book('elsewhere')],
  slots: books.map(({ book }, i) => ({ key: String(i), source: 'auto', book, auto: true, prompt: null, text: null })),
  ...fields,
})

test('a square with a private book is shown as empty in the share image', () => {
  const books = Array.from({ length: 25 }, (_, i) => book(`b${i}`, `2025-10-${String(i + 1).padStart(2, '0')}`))
  const full = buildChallengeShare(board(books))
  // A full board of 5 by 5 has 12 lines: 5 rows, 5 columns and 2 diagonals. 25 October is day 298
  // of the year.
  expect(full).toMatchObject({ done: 25, finished: true, finishedOn: '2025-10-25', days: 298, lines: 12 })
  expect(full.books.map(({ id }) => id).slice(0, 2)).toEqual(['b24', 'b23'])

  // Emptying the first corner breaks one row, one column and one diagonal, so 9 of the 12 lines
  // remain. The private book is still listed, hence 25 books.
  const corner = buildChallengeShare(board(books.map((each, i) => ({ ...each, shareable: i > 0 }))))
  expect(corner).toMatchObject({ done: 24, finished: false, lines: 9 })
  expect(corner.books).toHaveLength(25)
})

test('the share image of a season challenge counts days from the start of the season', () => {
  const winter = { template: 'season', season: 'winter', endsOn: '2026-02-28' } as const
  // Winter starts on 1 December, so 31 days of December and 2 of January make 33.
  expect(buildChallengeShare(board([book('a', '2026-01-02')], winter)).days).toBe(33)

  const task = (doneOn: string | null) =>
    ({ key: 'books', target: 1, progress: 1, done: true, doneOn, bookTitle: null, running: false } as const)
  const season: SeasonChallenge = {
    season: 'summer', year: 2025, start: '2025-06-01', end: '2025-08-31', daysLeft: 9, done: 4, total: 5, needed: 3,
    badgeEarned: true, tasks: ['2025-07-20', null, '2025-06-25', '2025-07-02'].map(task), friends: [], books: [],
  }
  // Three tasks are needed, and the third completion day in order is 20 July. The undated task is
  // skipped. June has 30 days, and 20 in July make 50.
  expect(buildSeasonShare(season)).toMatchObject({ finished: true, finishedOn: '2025-07-20', days: 50 })
  expect(buildSeasonShare({ ...season, badgeEarned: false })).toMatchObject({ finished: false, finishedOn: null })
})

test('the share image shows books in the order of selection, and private books can\'t be selected', () => {
  const { books, ...share } = buildChallengeShare(challenge({
    books: [book('a', month(5), false), ...['b', 'c', 'd', 'e', 'f'].map(id => book(id))],
  }))
  const max = maxShareCovers({ ...share, books })
  const tap = (chosen: string[], id: string) => {
    const tapped = books.find(each => each.id === id)
    return tapped ? toggleShareBook(chosen, tapped, max) : chosen
  }
  const chosen = defaultShareBooks(books, max)
  expect(chosen).toEqual(['b', 'c', 'd', 'e'])
  expect(tap(chosen, 'f')).toEqual(chosen)
  // Tapping c removes it, a is refused because it is private, and f takes the free place at the
  // end.
  expect(['c', 'a', 'f'].reduce(tap, chosen)).toEqual(['b', 'd', 'e', 'f'])
  // The unknown, private and repeated ids drop out, and the rest keeps the order of selection.
  expect(resolveShareBooks(books, ['f', 'gone', 'a', 'f', 'b'], max).map(({ id }) => id)).toEqual(['f', 'b'])
})

const behind = { total: 12, count: goal(12, 0, -3) }
const winterCard = { kind: 'bingo', template: 'season', season: 'winter', endsOn: '2027-02-28' } as const

// The last day itself still counts as a day left. From 15 December to 28 February that makes 17 +
// 31 + 28 = 76 days.
test.each([
  ['2026-12-31', 'a reading goal', '2026', '12 books in 2026', behind, { sub: 'of 12 books', status: 'Behind schedule · 1 day left' }],
  ['2027-01-01', 'an expired reading goal', '2026', '12 books in 2026', behind, { status: 'Behind schedule' }],
  ['2026-12-30', 'a challenge without a goal', '2026', 'Books in 2026', {}, { value: null, sub: 'books read', status: '2 days left' }],
  ['2026-12-15', 'a winter card', 'Winter 2026', 'Winter bingo', winterCard, { stamp: 'winter', footer: '76 days left' }],
  ['2027-03-01', 'an expired winter card', 'Winter 2026', 'Winter bingo', winterCard, { stamp: 'winter', footer: '' }],
])('on %s, the share image of %s has the label "%s" and the title "%s"', (today, _, label, title, fields, body) => {
  vi.useFakeTimers()
  // A time without a zone is read as local time, so the local date is the given day in every time
  // zone.
  vi.setSystemTime(`${today}T12:00:00`)
  const each = challenge({ year: 2026, endsOn: '2026-12-31', ...fields })
  const texts = useCardContent().challengeContent(buildChallengeShare(each), each)
  expect(texts).toMatchObject({ label, title, body, finished: null })
})
