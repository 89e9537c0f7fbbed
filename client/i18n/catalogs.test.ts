import { expect, test } from 'vitest'
import { catalogFiles } from './catalogs'
import { supportedLocales } from './locales'

const sources = import.meta.glob<string>('../locales/*/*.json', { query: '?raw', import: 'default', eager: true })

const catalogs = Object.entries(sources).map(([path, source]) => {
  const [language = '', file = ''] = path.replace('../locales/', '').replace('.json', '').split('/')
  return { language, file, source, messages: new Map(messagesIn(JSON.parse(source))) }
})
const english = catalogs.filter(catalog => catalog.language === 'en')
const translations = catalogs.filter(catalog => catalog.language !== 'en')

function messagesIn(node: unknown, path: string[] = []): [key: string, text: string][] {
  if (typeof node === 'string') return [[path.join('.'), node]]
  return Object.entries(node as object).flatMap(([name, child]) => messagesIn(child, [...path, name]))
}

const casesOf = (text: string) => text.split(' | ')
const placeholdersOf = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort().join(' ')

// Words that stand beside their number: Polish inflects them, the other languages have one plural word.
const inflectedInPolish = new Set([
  'challenges.goals.booksUnit', 'challenges.goals.pagesUnit',
  'social.g5.chaptersUnit',
  'wrapped.totals.pages', 'wrapped.totals.hours', 'wrapped.records.thickestValue',
])

function expectedCases(language: string, key: string, original: string) {
  const cases = casesOf(original).length
  if (language !== 'pl') return cases
  return cases > 1 ? cases + 1 : inflectedInPolish.has(key) ? 3 : 1
}

test.each(catalogs)('$language/$file is sound', ({ source, messages }) => {
  // A key that stands twice would be lost on the way.
  expect(`${JSON.stringify(JSON.parse(source), null, 2)}\n`).toBe(source)

  const unsound = [...messages].filter(([, text]) => casesOf(text).some(words => {
    const plain = words.replaceAll(/\{\w+\}|\{'@'\}/g, 'x')
    return plain.trim() === '' || /[{}@|]/.test(plain)
  }))
  expect(unsound).toEqual([])
})

test('every language has all files', () => {
  const expected = supportedLocales.flatMap(language => catalogFiles.map(file => `${language}/${file}`))
  expect(catalogs.map(({ language, file }) => `${language}/${file}`).sort()).toEqual(expected.sort())
})

test('no two files hold the same key', () => {
  const keys = english.flatMap(catalog => [...catalog.messages.keys()])
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})

test.each(translations)('$language/$file says what English says', ({ language, file, messages }) => {
  const originals = english.find(catalog => catalog.file === file)?.messages ?? new Map<string, string>()
  expect([...messages.keys()]).toEqual([...originals.keys()])

  const different = [...originals].filter(([key, original]) => {
    const text = messages.get(key) ?? ''
    return placeholdersOf(text) !== placeholdersOf(original)
      || casesOf(text).length !== expectedCases(language, key, original)
  })
  expect(different.map(([key, original]) => [key, original, messages.get(key)])).toEqual([])
})
