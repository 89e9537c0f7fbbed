/*
 * Checks the wording of both share cards and the file name made from a title. The fallback texts
 * are loaded first, and a fixed English locale keeps words, numbers and dates predictable. Each
 * card is built with and without opinions from the same data.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ReadShare, YearTogether } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { fileSlug, readTogetherTexts, yearTogetherTexts } from './shareCards'

beforeAll(loadFallbackTexts)

const mara = { id: '1', username: 'mara', displayName: 'Mara', avatarUrl: null }
const sophie = { id: '2', username: 'sophie', displayName: 'Sophie', avatarUrl: null }
const book = { title: 'Emma', authors: [{ name: 'Jane Austen' }], coverUrl: null }
const contextWith = (showOpinions: boolean) => ({ t: translator.t, locale: 'en' as const, me: mara, showOpinions })
/**
 * A card line is a list of bold and plain parts. Joining them also checks the spaces and
 * separators between the parts.
 */
const plainText = (line: readonly { text: string }[]) => line.map(({ text }) => text).join('')

test('the card of a shared read shows its days, chapters, messages, ratings and quotes', () => {
  // Sophie is listed first, so the expected order shows that the sharer moves to the front in both
  // the kicker and the quotes. One day tests the singular, and 1200 the thousands separator.
  const read = {
    book, days: 1, chapters: 30, messages: 1200, finishedOn: '2025-03-09',
    readers: [{ me: false, person: sophie, rating: 4, quote: 'Oh!' }, { me: true, person: mara, rating: null, quote: null }],
  } as unknown as ReadShare
  const words = readTogetherTexts(contextWith(true), read)
  expect(plainText(words.line))
    .toBe('In 1 day, 30 chapters and 1,200 messages. Finished together on 9 March 2025.')
  expect([words.kicker, words.quotes?.map(({ person }) => person.name)]).toEqual(['Mara and Sophie read', ['Mara', 'Sophie']])
  expect(readTogetherTexts(contextWith(false), read).quotes).toBeNull()
})

test('the card of a year with a friend leaves out ratings unless the reader wants them', () => {
  const together = {
    year: 2025, partner: sophie, books: 1, pages: 300, buddyReads: 1, readAlongs: 0, messages: 2, covers: [book],
    favourite: { book, rating: 4.5 }, longest: { book, weeks: 1 },
  } as unknown as YearTogether
  const words = yearTogetherTexts(contextWith(false), together)
  expect(`${words.count} ${words.unit}. ${plainText(words.line)}`)
    .toBe('1 book. That is 300 pages, 1 buddy read, 0 read-alongs and 2 messages.')
  // The longest read stays, because its number of weeks is not an opinion. Only the rating becomes
  // null.
  expect([words.longest?.text, words.favourite?.rating]).toEqual(['Longest: Emma, 1 week', null])
  expect(yearTogetherTexts(contextWith(true), together).favourite?.rating).toBe(4.5)
})

// "Été" becomes "été" in lower case, and each "é" lies outside a-z and 0-9, which leaves "-t-".
// Dashes at the ends are kept.
test.for([['The Quiet Harbour', 'the-quiet-harbour'], ['Été', '-t-'], ['samen-2025', 'samen-2025']])('the title %s becomes %s in a file name', ([title = '', slug]) => {
  expect(fileSlug(title)).toBe(slug)
})
