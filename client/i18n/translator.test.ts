/*
 * Tests the translator with a small set of mocked texts, and the plural rules and choice of
 * language directly. The translator is a single shared object, so the tests share its current
 * language and the texts it has loaded. English is loaded before the first test and chosen again
 * after each one, which gives every test the same start.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { resolveLocale, type Locale } from './locales'
import { frenchPluralRule, polishPluralRule } from './plural'
import { waitForLanguage, loadFallbackTexts, translator } from './translator'

const { te, locale, setLocale } = translator
/**
 * The cast lets the tests use keys that exist only in the mocked texts.
 */
const t = translator.t as (key: string, ...rest: unknown[]) => string

// German fails to load, Dutch never responds, and French loads slowly.
vi.mock('./catalogs', () => {
  // The texts are inside the factory because Vitest moves `vi.mock` above the imports, where
  // constants of this file don't exist yet.
  const texts: Partial<Record<Locale, object>> = {
    en: {
      errors: { unknown: 'Something went wrong' },
      shelf: { books: 'no books | 1 book | {n} books', hours: 'hours', cards: ['one card', 'another card'] },
      author: { books: '{name} · {n} books' },
    },
    pl: {
      shelf: { books: 'brak | jedna | {n} książki | {n} książek', hours: 'godzina | godziny | godzin' },
      search: { tip: 'W domu i w pracy: ów {name} z półki' },
    },
    fr: { shelf: { hours: 'heures' }, search: { tip: 'Où en es-tu avec {name}, ton demi-tour\u00A0?' } },
  }
  return {
    async loadMessages(language: Locale) {
      if (language === 'fr') await new Promise(resolve => setTimeout(resolve, 20))
      if (language === 'de') throw new Error('No connection')
      if (language === 'nl') await new Promise(() => {})
      return texts[language]
    },
  }
})

beforeAll(loadFallbackTexts)
// This also resets the requested language, so that a test's first switch to another language isn't
// taken for a retry.
afterEach(() => setLocale('en'))

// Each pair is a count and the index of its case. With four cases, 22 ends in 2 and gives 2 (few),
// but 113 ends in 13 and gives 3 (many).
test.each([
  { cases: 4, picks: [[0, 0], [1, 1], [2, 2], [-3, 2], [22, 2], [104, 2], [5, 3], [12, 3], [21, 3], [113, 3]] },
  { cases: 3, picks: [[0, 2], [1, 0], [4, 1], [23, 1], [11, 2], [14, 2]] },
  { cases: 2, picks: [[0, 1], [1, 0], [3, 1]] },
])('selects the Polish plural case in texts with $cases cases', ({ cases, picks }) => {
  // The count is in both arrays so that a failure shows which one was wrong.
  for (const [count = 0, picked] of picks) expect([count, polishPluralRule(count, cases)]).toEqual([count, picked])
})

test('French uses the singular for 0 and 1.5', () => {
  expect([0, 1, 1.5, 2].map(count => frenchPluralRule(count, 2))).toEqual([0, 0, 0, 1])
  expect([0, 1, 9].map(count => frenchPluralRule(count, 3))).toEqual([0, 1, 2])
})

test.each([
  [null, ['zh-CN', 'nl-BE', 'en-US'], 'nl'],
  [null, ['PT-br'], 'pt'],
  [null, [], 'en'],
  ['de', ['fr-FR'], 'de'],
  ['pt-BR', ['es-ES'], 'es'],
])('with the setting %s and the device languages %j, the app uses %s', (setting, deviceLanguages, expected) => {
  // A setting must match a supported code exactly. "pt-BR" doesn't, so the device's Spanish is
  // used.
  expect(resolveLocale(setting, deviceLanguages)).toBe(expected)
})

test('a count selects the plural case, and replaces {n} unless the values contain it', async () => {
  expect([0, 1, 7].map(count => t('shelf.books', count))).toEqual(['no books', '1 book', '7 books'])
  // The count selects the case, while the formatted `n` is what appears in the text.
  expect(t('shelf.books', { n: '1,234' }, 1234)).toBe('1,234 books')
  expect(t('shelf.books', { n: 0 })).toBe('no books')
  expect(t('shelf.hours', 3)).toBe('hours')
  // "1,000" is parsed as a number to select the case. "…" isn't a number, so it gets the plural.
  expect(['1', '1,000', '…'].map(n => t('shelf.books', { n }))).toEqual(['1 book', '1,000 books', '… books'])

  await setLocale('pl')
  expect(t('shelf.hours', 3)).toBe('godziny')
  // The count of 2 selects "few", although the text shows 5.
  expect(t('shelf.books', { n: 5 }, 2)).toBe('5 książki')
})

// In Polish, words of one letter are tied to the next word, but "ów" has two. In French, only the
// hyphen before a pronoun gets a word joiner, so "demi-tour" is unchanged.
test.each([
  ['pl', 'W\u00A0domu i\u00A0w\u00A0pracy: ów tom z\u00A0półki'],
  ['fr', 'Où en es-\u2060tu avec tom, ton demi-tour\u00A0?'],
] as const)('prevents line breaks where "%s" forbids them', async (language, text) => {
  await setLocale(language)
  expect(t('search.tip', { name: 'tom' })).toBe(text)
})

test('a right-to-left name doesn\'t reorder the text after it', () => {
  // The name is wrapped in invisible isolate characters, which keep its direction from affecting
  // the number.
  expect(t('author.books', { name: 'שם', n: 4 })).toBe('\u2068שם\u2069 · 4 books')
})

test('missing texts fall back to English, but te() returns false for them', async () => {
  await setLocale('pl')
  expect(t('shelf.cards.1')).toBe('another card')
  expect(te('shelf.cards.1')).toBe(false)
  expect(te('shelf.hours')).toBe(true)
  expect(t('errors.from_a_newer_server')).toBe('Something went wrong')
})

test('the language that was chosen last wins, even if an earlier one loads later', async () => {
  // Both calls run before either switch completes, so the first finds that another language was
  // requested and doesn't apply its own.
  await Promise.all([setLocale('fr'), setLocale('pl')])
  expect(locale.value).toBe('pl')

  await Promise.all([setLocale('fr'), setLocale('en')])
  expect(locale.value).toBe('en')
})

test('keeps the current language if the new one fails to load', async () => {
  await setLocale('pl')
  await expect(setLocale('de')).rejects.toThrow('No connection')
  expect(locale.value).toBe('pl')
})

test('pages wait for a language for three seconds at most', async () => {
  // Only `setTimeout` is faked, since the limit depends on it.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => { vi.useRealTimers() })
  const opened = vi.fn()
  // This promise never settles, so it can't be awaited.
  void setLocale('nl')
  void waitForLanguage().then(opened)
  await vi.advanceTimersByTimeAsync(2999)
  expect(opened).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(opened).toHaveBeenCalledOnce()

  // Choosing the same language again is a retry, which keeps the elapsed timeout. With a new one,
  // the next line would hang, because the fake clock no longer advances.
  void setLocale('nl')
  await waitForLanguage()
})
