/*
 * Checks how the statistics pages read and write their filter in the URL, and how they choose
 * comparisons, genre slices and headlines. The filter cases run from query to filter and back, so
 * parsing and building are tested together. The functions get plain values and share no state, so
 * the cases can run in any order.
 */
import { expect, test } from 'vitest'
import { compareSpec } from './comparison'
import { compareDiff, monthHeadline, topGenreSlices } from './figures'
import { applyStatsFilter, isEmptyStatsFilter, parseStatsFilter, safeStatsBack, statsFilterQuery } from './filter'

test('ignores invalid filters in the URL of the statistics', () => {
  const filter = parseStatsFilter({
    from: '2025-02-30', to: ['2025-03-01', '2026-01-01'], kind: 'poetry', genre: 'other', mood: null,
    formats: 'audio,paper,video', year: '2025',
  })
  // Strict equality also fails on keys set to undefined, so unset fields must be absent. Of the
  // two `to` values the first counts, and the formats follow the order of `bookFormats`, not of
  // the URL.
  expect(filter).toStrictEqual({ to: '2025-03-01', genre: 'other', formats: ['paper', 'audio'] })
  expect(isEmptyStatsFilter(filter)).toBe(false)
  expect(isEmptyStatsFilter(parseStatsFilter({ kind: 'poetry', formats: 'video' }))).toBe(true)
})

test('leaves out the filter for formats if all formats are chosen', () => {
  // Three formats reach the length of `bookFormats`, so `formats` is left out.
  expect(statsFilterQuery(parseStatsFilter({ formats: 'audio,ebook,paper', kind: 'fiction' }))).toEqual({ kind: 'fiction' })
})

test('replaces only the filter in the URL of a statistics page', () => {
  // `genre` goes because it is a filter key, even though the new filter doesn't set it, while
  // `year` stays.
  expect(applyStatsFilter('/stats/year?year=2024&genre=fantasy', { mood: 'dark' })).toBe('/stats/year?year=2024&mood=dark')
  expect(applyStatsFilter('/stats?kind=fiction', {})).toBe('/stats')
})

test.each([
  ['/stats/year?year=2024', '/stats/year?year=2024'],
  ['//stats.example', '/stats'],
  ['/home', '/stats'],
  [undefined, '/stats'],
])('the back button for the query value %s leads to %s', (value, back) => {
  // `//stats.example` has the prefix `//`, which browsers read as another host, so it must not
  // match `/stats`.
  expect(safeStatsBack(value)).toBe(back)
})

test.each([
  ['prev', 'year:2024'],
  ['tbr', 'tbr:2025'],
  ['period', 'period:2025-01-01..2025-02-01'],
  ['friend', 'friend:mara'],
  ['enemy', null],
])('the choice "%s" compares the year with %s', (choice, spec) => {
  expect(compareSpec(choice, 2025, { from: '2025-01-01', to: '2025-02-01' }, 'mara')).toBe(spec)
})

test('compares nothing while the period is incomplete or reversed, or no friend is chosen', () => {
  expect(compareSpec('period', 2025, { from: '2025-02-01', to: '2025-01-01' })).toBeNull()
  expect(compareSpec('period', 2025, { from: '2025-02-01', to: '' })).toBeNull()
  expect(compareSpec('friend', 2025, { from: '', to: '' }, '')).toBeNull()
})

test('adds up the genres after the largest ones as "other"', () => {
  const shares = (...percents: number[]) =>
    (['romance', 'fantasy', 'horror', 'poetry', 'crime'] as const).slice(0, percents.length)
      .map((genre, index) => ({ genre, percent: percents[index] ?? 0 }))
  const other = (percent: number) => ({ genre: 'other' as const, percent })

  // The first three stay, and 15 + 10 become 25.
  expect(topGenreSlices(shares(30, 25, 20, 15, 10))).toEqual([...shares(30, 25, 20), other(25)])
  // An existing "other" goes last, even as the largest, and takes no place among the three.
  expect(topGenreSlices([other(40), ...shares(30, 20, 10)])).toEqual([...shares(30, 20, 10), other(40)])
  expect(topGenreSlices(shares(50, 30, 20, 0, 0))).toEqual(shares(50, 30, 20))
})

test('rounds a difference to as many decimals as the displayed figures', () => {
  // In floating point, 4.3 - 4.1 isn't exactly 0.2, so this fails without rounding.
  expect(compareDiff(4.3, 4.1, 1)).toEqual({ value: 0.2, dir: 'up' })
  expect(compareDiff(3, 5)).toEqual({ value: 2, dir: 'down' })
  expect(compareDiff(0, null)).toBeNull()
})

test.each([
  [4, 2, 5, { genre: 'fantasy', fastDays: 5 }],
  [5, 2, 8, { genre: null, fastDays: null }],
  [1, 1, 3, { genre: null, fastDays: null }],
])('chooses the headline for %d books, %d of them fantasy, the fastest in %d days', (books, fantasy, days, headline) => {
  // "other" comes first and ties with fantasy at 2 of 4, yet fantasy is expected. With 3 of 5 it
  // isn't named either.
  const genres = [{ genre: 'other' as const, books: books - fantasy }, { genre: 'fantasy' as const, books: fantasy }]
  expect(monthHeadline(books, genres, days)).toEqual({ books, ...headline })
})
