/*
 * Checks the message files against each other and against the code that uses them. The files are
 * read as raw text, then flattened into maps from a dotted key to its text, which the tests share.
 * English is the reference: the other languages must match its keys, placeholders and plural
 * cases, so some tests only need to look at English.
 */
import { expect, test } from 'vitest'
import { catalogFiles } from './catalogs'
import { supportedLocales } from './locales'

/**
 * Raw text is needed because the format is checked too, which a parsed file would no longer show.
 */
const sources = import.meta.glob<string>('../locales/*/*.json', { query: '?raw', import: 'default', eager: true })
const code = import.meta.glob<string>(
  ['../{app,components,features,utils}/**/*.{ts,vue}', '!**/*.test.ts'], { query: '?raw', import: 'default', eager: true },
)

const catalogs = Object.entries(sources).map(([path, source]) => {
  // For example, `../locales/pl/home.json` gives the language "pl" and the file "home".
  const [language = '', file = ''] = path.replace('../locales/', '').replace('.json', '').split('/')
  return { language, file, source, messages: new Map(messagesIn(JSON.parse(source))) }
})
const english = catalogs.filter(catalog => catalog.language === 'en')
const translations = catalogs.filter(catalog => catalog.language !== 'en')

/**
 * Arrays are flattened as well, with the index as the last part of the key, such as `cards.1`.
 */
function messagesIn(node: unknown, path: string[] = []): [key: string, text: string][] {
  if (typeof node === 'string') return [[path.join('.'), node]]
  return Object.entries(node as object).flatMap(([name, child]) => messagesIn(child, [...path, name]))
}

const casesOf = (text: string) => text.split(' | ')
/**
 * Duplicates are removed and the rest is sorted, because a translation may repeat or reorder
 * placeholders. A text without any gives an empty string.
 */
const placeholdersOf = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort().join(' ')

// Words after numbers that are never 1. Polish has several forms, other languages a single one.
const inflectedInPolish = new Set(['challenges.goals.pagesUnit'])

// Texts whose number is never 1, or that have a separate text for 1 under another key.
const alwaysSeveral = new Set([
  'home.streakLabel', 'onboarding.goal.minutes', 'review.maxHint', 'stats.hero.many',
  'kast.edit.casesSub', 'kast.shareScreen.allCases', 'kast.wheel.tarot.count', 'kast.wheel.tarot.stack',
])

/**
 * Polish needs one case more than English, so 2 become 3 and 3 become 4. A text with a single case
 * keeps one, unless it is listed as inflected, which needs 3.
 */
function expectedCases(language: string, key: string, original: string) {
  const cases = casesOf(original).length
  if (language !== 'pl') return cases
  return cases > 1 ? cases + 1 : inflectedInPolish.has(key) ? 3 : 1
}

test.each(catalogs)('$language/$file is formatted, and has no empty or malformed text', ({ source, messages }) => {
  // This also finds duplicate keys, which parsing would remove.
  expect(`${JSON.stringify(JSON.parse(source), null, 2)}\n`).toBe(source)

  const unsound = [...messages].filter(([, text]) => casesOf(text).some(words => {
    // Valid placeholders become "x", so a text of only `{name}` doesn't count as empty. Any brace,
    // @ or bar that is left is malformed, as in "{n books".
    const plain = words.replaceAll(/\{\w+\}|\{'@'\}/g, 'x')
    return plain.trim() === '' || /[{}@|]/.test(plain)
  }))
  expect(unsound).toEqual([])
})

test('every language has all message files', () => {
  const expected = supportedLocales.flatMap(language => catalogFiles.map(file => `${language}/${file}`))
  expect(catalogs.map(({ language, file }) => `${language}/${file}`).sort()).toEqual(expected.sort())
})

test('no key is in two files', () => {
  const keys = english.flatMap(catalog => [...catalog.messages.keys()])
  // `indexOf` finds the first position, so only repeated keys remain.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})

test.each(translations)('$language/$file has the same keys, placeholders and plural cases as English', ({ language, file, messages }) => {
  const originals = english.find(catalog => catalog.file === file)?.messages ?? new Map<string, string>()
  // Arrays are compared, so the keys must also be in the same order as in English.
  expect([...messages.keys()]).toEqual([...originals.keys()])

  const different = [...originals].filter(([key, original]) => {
    const text = messages.get(key) ?? ''
    return placeholdersOf(text) !== placeholdersOf(original)
      || casesOf(text).length !== expectedCases(language, key, original)
  })
  expect(different.map(([key, original]) => [key, original, messages.get(key)])).toEqual([])
})

test('French punctuation never follows an ordinary space', () => {
  const texts = catalogs.filter(({ language }) => language === 'fr').flatMap(({ messages }) => [...messages])
  // The pattern has an ordinary space, so a no-break space before the punctuation passes.
  expect(texts.filter(([, text]) => / [:;!?»]/.test(text))).toEqual([])
})

test('English texts with a count have a singular', () => {
  const texts = new Map(english.flatMap(catalog => [...catalog.messages]))
  // Finds "{n} books" and "{n} new books" in texts with a single case, but not a number after
  // "Chapter ". A separate text under the same key with "One" added also counts as a singular.
  const onlyPlural = [...texts].filter(([key, text]) => casesOf(text).length === 1
    && /(?<!Chapter )\{n\} (\w+ )?\w+s\b/.test(text) && !texts.has(`${key}One`) && !alwaysSeveral.has(key))
  expect(onlyPlural).toEqual([])
})

test('calls of t() pass a count to texts with plural cases', () => {
  const plural = new Set(english.flatMap(({ messages }) => [...messages])
    .filter(([, text]) => casesOf(text).length > 1).map(([key]) => key))
  // Matches `t('key')` and `t('key', { … })` without nested braces. A call with the count as a
  // separate argument doesn't match, so it isn't reported.
  const calls = Object.entries(code).flatMap(([path, source]) =>
    [...source.matchAll(/\bt\(\s*'([\w.]+)'(?:,\s*\{([^{}]*)\})?\s*\)/g)].map(([call, key = '', values = '']) =>
      ({ path, call, key, values })))
  // The name must be a whole word: `{ n: total }` passes, `{ name }` doesn't.
  const uncounted = calls.filter(({ key, values }) => plural.has(key) && !/\b(n|count)\b/.test(values))
  expect(uncounted.map(({ path, call }) => `${path}: ${call}`)).toEqual([])
})
