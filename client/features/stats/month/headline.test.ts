/*
 * Checks the headline of a month through the real translations, in English and German. The texts
 * must be loaded first, since the expected sentences come from them.
 */
import { beforeAll, expect, test } from 'vitest'
import type { MonthStats } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { useMonthHeadline } from './useMonthHeadline'

beforeAll(loadFallbackTexts)

const genres = (genre: string, books: number) => [{ genre, books, percent: 100 }]
/**
 * Builds only the fields that the headline reads, and joins its sentences with a space. If `days`
 * is null, there is no fastest book.
 */
const headline = (books: number, days: number | null, found: object[] = []) => {
  const stats = { totals: { books }, genres: found, fastest: days && { days } } as unknown as MonthStats
  return useMonthHeadline(() => stats).value.join(' ')
}

// The cases cover each limit: a single book names no genre, eight days are not worth a mention,
// and a genre without a sentence of its own is left out.
test.each([
  [0, null, [], 'No book finished this month yet.'],
  [1, 2, genres('fantasy', 1), 'One book finished.'],
  [2, 3, genres('fantasy', 2), 'Your fantasy month. Two books, one of them in three days.'],
  [14, 1, [], '14 books, one of them in one day.'],
  [3, 8, genres('romance', 2), 'Your romance month. Three books.'],
  [2, 8, genres('solarpunk', 2), 'Two books.'],
])('a month with %i books, the fastest read in %s days, and the genres %j has the headline "%s"', (books, days, found, text) => {
  expect(headline(books, days, found)).toBe(text)
})

test('the sentences of a German headline begin with a capital letter', async () => {
  await translator.setLocale('de')
  expect(headline(2, null, genres('crime', 2))).toMatch(/^Dein Krimi.*\. Zwei Bücher\.$/)
  await translator.setLocale('en')
})
