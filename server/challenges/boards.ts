import { classicBingo, coverColours, genreSlots, seasonBingo } from '@contract/keys'
import type { BingoPrompt, Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import type { BoardBook } from './books'
import type { StoredChallenge } from './stored'
import { seasonsNamed, titleLetter } from './titles'

/** One place of a board, with the rule by which it fills itself; without one only the reader fills it. */
export interface Place {
  key: string
  fits: ((book: BoardBook) => boolean) | null
  prompt: BingoPrompt | null
  text: string | null
}

type Rules = Partial<Record<BingoPrompt, (book: BoardBook, challenge: StoredChallenge) => boolean>>

/** What the server sees by itself; all other squares are the reader's to judge. */
const promptRules: Rules = {
  pages_500: book => book.pages > 500,
  short_book: book => book.pages > 0 && book.pages < 200,
  one_day: book => book.days === 1,
  friend_tip: book => book.isFriendTip,
  new_author: book => book.isNewAuthor,
  from_tbr: book => book.wasOnPile,
  reread: book => book.isReread,
  night: book => book.isNightRead,
  audiobook: book => book.format === 'audio',
  ebook: book => book.format === 'ebook',
  blue_cover: book => book.color === 'blue',
  red_cover: book => book.color === 'red',
  classic: book => book.genres.includes('classics'),
  fantasy: book => book.genres.includes('fantasy'),
  cozy: book => book.genres.includes('cozy_fantasy') || book.genres.includes('feelgood'),
  nonfiction: book => book.genres.includes('nonfiction') || book.genres.includes('biography'),
  century: (book, { year }) => book.firstPublished !== null && book.firstPublished < year - 100,
  season_title: (book, { template, season }) => {
    const named = seasonsNamed(book.title)
    return template === 'season' && season ? named.includes(season) : named.length > 0
  },
}

const alphabet = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']

export function placesOf(challenge: StoredChallenge): Place[] {
  const { kind, template, custom, skipArticles, locale } = challenge
  const place = (key: string, fits: Place['fits']): Place => ({ key, fits, prompt: null, text: null })
  if (kind === 'abc') return alphabet.map(letter => place(letter, letterIs(letter, skipArticles, locale)))
  if (kind === 'color') return coverColours.map(color => place(color, book => book.color === color))
  if (kind === 'genre') return genreSlots.map(genre => place(genre, book => book.genre === genre))
  if (kind === 'count') return []
  if (template === 'custom') {
    return (custom ?? []).map((text, square) => ({ key: String(square), fits: null, prompt: 'custom', text }))
  }
  return (template === 'season' ? seasonBingo : classicBingo).map((prompt, square) => {
    const rule = promptRules[prompt]
    return { key: String(square), fits: rule ? book => rule(book, challenge) : null, prompt, text: null }
  })
}

function letterIs(letter: string, skipArticles: boolean, locale: Locale | null) {
  return (book: BoardBook) => titleLetter(book.title, skipArticles, locale) === letter
}

export interface Filling {
  bookId: Id
  byHand: boolean
}

/**
 * Which book stands where: first the reader's own choices, then every other book, first finished first, in the first
 * open place that it fits. A choice whose book no longer counts leaves its place to others. Books come newest first.
 */
export function fill(places: readonly Place[], picks: Record<string, Id>, books: readonly BoardBook[]) {
  const filled = new Map<string, Filling>()
  const placed = new Set<Id>()
  for (const { key } of places) {
    const bookId = picks[key]
    if (!bookId || placed.has(bookId) || !books.some(book => book.id === bookId)) continue
    filled.set(key, { bookId, byHand: true })
    placed.add(bookId)
  }
  for (const book of books.toReversed()) {
    if (placed.has(book.id)) continue
    const place = places.find(place => !filled.has(place.key) && place.fits?.(book))
    if (place) filled.set(place.key, { bookId: book.id, byHand: false })
  }
  return filled
}

const side = [0, 1, 2, 3, 4]
const bingoLines = [
  ...side.map(row => side.map(column => 5 * row + column)),
  ...side.map(column => side.map(row => 5 * row + column)),
  side.map(step => 6 * step),
  side.map(step => 4 * step + 4),
]

/** Full rows, columns and diagonals. */
export function fullLines(filled: Map<string, unknown>): number {
  return bingoLines.filter(line => line.every(square => filled.has(String(square)))).length
}
