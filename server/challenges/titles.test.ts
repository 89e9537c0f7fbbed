/*
 * Checks `titleLetter` and `seasonsInText` against tables of titles, one test per row. In the
 * first table, a row without options means a title of unknown language and a reader without a
 * locale, with articles skipped.
 */
import { expect, test } from 'vitest'
import type { Locale } from '@contract/keys'
import { seasonsInText, titleLetter } from './titles'

// An article is dropped only if a word follows, so `The` stays whole and `The The` loses just one.
test.each<[string, string, { keep?: boolean, locale?: Locale, languages?: string[] }?]>([
  ['The Quiet Harbour', 'Q'],
  ['The Quiet Harbour', 'T', { keep: true }],
  ['An Evening', 'E'],
  ['Theory of Tides', 'T'],
  ['The', 'T'],
  ['The The', 'T'],
  ['het  Boek', 'B'],
  ['Élan', 'E'],
  ['Łąka', 'L'],
  ['1984', ''],
  ['Война и мир', ''],
  ['Ein Sommer', 'E'],
  ['Ein Sommer', 'S', { locale: 'de' }],
  ['Os Maias', 'M', { locale: 'pt' }],
  ['¿Quién mató a Palomino Molero?', 'Q'],
  ['“The Raven” and others', 'R'],
  ['…der Sommer', 'S'],
  ['A lasy wiecznie śpiewają', 'A', { languages: ['pl'] }],
  ['Die Trying', 'D', { languages: ['en'] }],
  // The language of the title decides. That of the reader is used only if it is unknown.
  ['O Alquimista', 'A', { languages: ['pt'], locale: 'en' }],
  ['A Hora da Estrela', 'H', { languages: ['pt'] }],
  ['Une nuit sans lune', 'N', { languages: ['fr'] }],
  ['O Pioneers!', 'O', { languages: ['en'], locale: 'pt' }],
  ['La casa', 'C', { languages: ['es', 'fr'] }],
])('“%s” is sorted under “%s” with the options %j', (title, letter, { keep = false, locale = null, languages } = {}) => {
  expect(titleLetter(title, { languages, skipArticles: !keep, locale })).toBe(letter)
})

// Only whole words count, whatever their case: `Midwinter` and `Falling` name no season.
test.each([
  ['A Winter in Rome', ['winter']],
  ['Midwinter', []],
  ['FALL, again', ['autumn']],
  ['Falling', []],
  ['L’Été meurtrier', ['summer']],
  ['Jesień', ['autumn']],
  ['Spring, Summer', ['spring', 'summer']],
])('finds the seasons in the book title %s: %j', (title, seasons) => {
  // The result follows the order of `seasons`, not that of the text, so the expected lists must
  // too.
  expect(seasonsInText(title)).toEqual(seasons)
})
