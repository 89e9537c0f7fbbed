// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { Book, Colour, UserBook } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { tarotCardId, tarotDeckCards, tarotDecks, tarotSets, tarotSetSize, type TarotCard } from './cards'
import { nearestTarotColour } from './colours'
import { drawTarotCard, fillTarotValue, readTarotRecent, rememberTarotDraw, writeTarotRecent } from './draw'
import { matchTarotCard } from './match'
import { tarotCardPrompt } from './prompt'

beforeAll(loadFallbackTexts)
// Recent draws are kept in local storage and would otherwise leak into the next test.
beforeEach(() => localStorage.clear())

type Sample = Partial<Omit<UserBook, 'book'>> & { book?: Partial<Book> }

/**
 * `genres` and `tags` default to empty lists because rules call `includes` on them. The given
 * fields come later and override the defaults.
 */
const sample = (title: string, { book, ...fields }: Sample = {}) =>
  ({ status: 'tbr', genres: [], tags: [], pageCount: null, ...fields, book: { title, pages: null, ...book } }) as unknown as UserBook

/**
 * Takes the card from the full deck, so that a misspelt id throws and doesn't pass for a card
 * without a rule.
 */
const cardOf = (id: string, v?: string): TarotCard => {
  const card = tarotDeckCards('all').find(entry => tarotCardId(entry) === id)
  if (!card) throw new Error(`There is no card ${id}`)
  return { ...card, v }
}

test('every deck ends with the bonus cards, and every card has a text', () => {
  // A set of 25 plus the 24 `extra` cards makes 49, and `all` has 4 × 25 + 24 = 124.
  expect(tarotDecks.map(deck => tarotDeckCards(deck).length)).toEqual([49, 49, 49, 49, 124])
  expect(tarotDeckCards('mood').slice(-24).map(tarotCardId)).toEqual(Array.from({ length: 24 }, (_, i) => `extra.${i + 1}`))

  const prompts = tarotDeckCards('all').map(tarotCardPrompt)
  expect(new Set(prompts).size).toBe(124)
  // A text that doesn't exist comes back as its key, which starts with `kast.`.
  expect(prompts.filter(prompt => prompt.startsWith('kast.'))).toEqual([])
  // The number after the last card of each set must have no text, or `tarotSetSize` would be too
  // small.
  expect(tarotSets.map(set => tarotCardPrompt({ set, n: tarotSetSize(set) + 1 })).every(text => text.startsWith('kast.'))).toBe(true)
  expect(tarotCardPrompt(cardOf('extra.19', 'E'))).toContain('starts with E')
  expect(tarotCardPrompt(cardOf('extra.22', 'grey'))).toContain('grey')
})

test('a deck doesn\'t repeat its five most recently drawn cards', () => {
  let recent: string[] = []
  // The sixth draw pushes out the first card, which leaves 2 to 6.
  for (let n = 1; n <= 6; n++) recent = rememberTarotDraw(recent, { set: 'fantasy', n })
  recent = rememberTarotDraw(recent, { set: 'fantasy', n: 4 })
  expect(recent).toEqual(['fantasy.2', 'fantasy.3', 'fantasy.5', 'fantasy.6', 'fantasy.4'])

  // 49 cards less the 5 recent ones leave 44, and the fake random function steps through each
  // index once.
  const possible = Array.from({ length: 44 }, (_, i) => tarotCardId(drawTarotCard('fantasy', recent, () => i)))
  expect(new Set(possible).size).toBe(44)
  expect(possible.filter(id => recent.includes(id))).toEqual([])

  writeTarotRecent('fantasy', recent)
  // This second write must keep the list of the first deck.
  writeTarotRecent('all', ['mood.1'])
  expect([readTarotRecent('fantasy'), readTarotRecent('all'), readTarotRecent('mood')]).toEqual([recent, ['mood.1'], []])
})

// Covers broken JSON, JSON that isn't a plain object, and a deck whose entry isn't a list. A later
// write must still work.
test.each(['spoilt', 'null', '7', '[]', '{"fantasy":"mood.1"}'])('invalid stored draws are discarded: %s', stored => {
  localStorage.setItem('ruvo.tarotRecent', stored)
  expect(readTarotRecent('fantasy')).toEqual([])
  writeTarotRecent('fantasy', ['mood.2'])
  expect(readTarotRecent('fantasy')).toEqual(['mood.2'])
})

test('the letter or colour of a card matches a book on the TBR if possible, and is random otherwise', () => {
  // Both ' Émile' and 'Emma' give E and '1984' gives nothing, so the letters to choose from are E
  // and Z.
  const books = [sample(' Émile'), sample('zorba'), sample('1984'), sample('Emma', { book: { coverTint: '#FF0000' } })]
  const values = (id: string, tbr: UserBook[], count: number) =>
    Array.from({ length: count }, (_, i) => fillTarotValue(cardOf(id), tbr, () => i).v).join(' ')
  expect(values('extra.19', books, 2)).toBe('E Z')
  // No title offers a letter here, so the 20 possible initials come up in order.
  expect(values('extra.19', [sample('1984')], 20)).toBe('A B C D E F G H I J K L M N O P R S T W')
  expect(values('extra.22', books, 1)).toBe('red')
  // The tint 'red' isn't a valid colour but takes precedence over `coverColor`, so the book has no
  // colour name and the full list is used, which starts with red and orange.
  expect(values('extra.22', [sample('x', { coverColor: '#FF0000', book: { coverTint: 'red' } })], 2)).toBe('red orange')
})

// Names follow the distance to the palette rather than everyday usage, so pure green counts as
// yellow.
test.each<[Colour, string]>([
  ['#FF0000', 'red'], ['#00FF00', 'yellow'], ['#0000FF', 'purple'], ['#FFC0CB', 'pink'], ['#F5F5DC', 'white'],
  ['#C0C0C0', 'grey'], ['#123456', 'blue'],
])('the colour %s is called %s', (colour, name) => expect(nearestTarotColour(colour)).toBe(name))

/**
 * The title records both page counts, the reader's own first, so that the expected lists show
 * which combination matched.
 */
const pages = (own: number | null, works: number | null = null) => sample(`${own}/${works}`, { pageCount: own, book: { pages: works } })
const published = (year: number | null) => sample(`from ${year}`, { book: { firstPublished: year } })

// Limits are tested at their edges: 1926 is exactly 100 years before 2026 and counts, while 500
// pages aren't more than 500. For `500/900` the reader's own count decides, so the book is left
// out.
test.each<[string, UserBook[], string[]]>([
  ['fantasy.15', [sample(' Dune '), sample('The Hobbit')], [' Dune ']],
  ['thriller.22', [sample('Gone  Girl'), sample('Dune')], ['Gone  Girl']],
  ['chance.4', [published(1926), published(1927), published(null)], ['from 1926']],
  ['chance.5', [published(2026), published(2025), published(null)], ['from 2026']],
  ['chance.6', [pages(501), pages(500, 900), pages(null, 600), pages(null)], ['501/null', 'null/600']],
  ['chance.7', [pages(149), pages(150), pages(null)], ['149/null']],
  ['extra.21', [pages(150), pages(300), pages(null)], ['150/null']],
  ['chance.20', [
    sample('Catch-22'), sample('Henry IV'), sample('Louis XII.'), sample('I, Robot'), sample('Civil War'), sample('iv'), sample('V.'),
  ], ['Catch-22', 'Henry IV', 'Louis XII.', 'V.']],
])('the card %s finds matching books', (id, books, expected) => {
  const { kind, books: found } = matchTarotCard(cardOf(id), books, [], 2026)
  expect([kind, found.map(({ book }) => book.title)]).toEqual(['match', expected])
})

test('a card without matching books offers the TBR books in the genres of its deck', () => {
  const cosy = sample('Legends and Lattes', { genres: ['cozy_fantasy'] })
  const stopped = sample('Ulysses', { status: 'paused' })
  const kindOf = (id: string, tbr = [cosy, stopped], putDown: UserBook[] = []) =>
    matchTarotCard(cardOf(id), tbr, putDown, 2026).kind
  // `fantasy.1` has no rule, so the genre of the first book decides.
  expect(kindOf('fantasy.1')).toBe('deck')
  // 'Ulysses' is a single word and satisfies the rule. Without it, the next case falls back to the
  // genre.
  expect(kindOf('fantasy.15')).toBe('match')
  expect(kindOf('fantasy.15', [cosy])).toBe('deck')
  expect(kindOf('thriller.1')).toBe('none')
  expect(kindOf('mood.1')).toBe('none')
  // The paused book is in the TBR list here, but this card's rule looks only through the put-down
  // list, which is empty.
  expect(kindOf('chance.14')).toBe('none')
  expect(kindOf('chance.14', [], [stopped])).toBe('match')
})
