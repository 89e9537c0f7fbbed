/*
 * Checks the joining word per language: Spanish "y" becomes "e" before "Inés" but not before
 * "Ana", and a Hebrew name gets isolating characters.
 */
import { expect, test } from 'vitest'
import { joinNames } from './joinNames'

test.each([
  ['en', ['Ana', 'Bo', 'Inés'], 'Ana, Bo and Inés'],
  ['de', ['Ana', 'Bo'], 'Ana und Bo'],
  ['es', ['Ana', 'Bo', 'Inés'], 'Ana, Bo e Inés'],
  ['es', ['Inés', 'Ana'], 'Inés y Ana'],
  ['pl', ['Ana'], 'Ana'],
  ['fr', [], ''],
  ['en', ['ענת', 'Bo'], '\u2068ענת\u2069 and Bo'],
] as const)('joins names in the language "%s": %j', (locale, names, text) => {
  expect(joinNames(names, locale)).toBe(text)
})
