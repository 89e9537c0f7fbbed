/*
 * Finds the books that satisfy a tarot card. `matchTarotCard` looks up a rule by the card's id and
 * filters the candidates with it. Without a rule or a hit, it falls back to TBR books in the
 * genres of the card's set, and then to an empty result.
 */
import type { Genre } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { colourCard, letterCard, putDownCard, tarotCardId, type TarotCard, type TarotSet } from './cards'
import { bookTarotColour } from './colours'
import { bookPageCount, hasNumberInTitle, titleInitial, titleWords } from './titles'

export interface TarotMatch {
  /** `match` if the books match the card, `deck` if only the genres of its deck, `none` if there are no such books. */
  kind: 'match' | 'deck' | 'none'
  books: UserBook[]
}

type Rule = (userBook: UserBook, card: TarotCard, year: number) => boolean

const hasWords = (count: number): Rule => userBook => titleWords(userBook).length === count

/**
 * A book of unknown length doesn't fit, whichever limit the card sets.
 */
const hasPages = (isFitting: (pages: number) => boolean): Rule => userBook => {
  const pages = bookPageCount(userBook)
  return pages !== null && isFitting(pages)
}

/** Rules of cards that can be checked automatically. The reader judges all others. */
export const tarotMatchRules: Partial<Record<string, Rule>> = {
  'fantasy.15': hasWords(1),
  'thriller.22': hasWords(2),
  'chance.4': ({ book }, _card, year) => !!book.firstPublished && book.firstPublished <= year - 100,
  'chance.5': ({ book }, _card, year) => book.firstPublished === year,
  'chance.6': hasPages(pages => pages > 500),
  'chance.7': hasPages(pages => pages < 150),
  'chance.11': ({ genres }) => genres.includes('nonfiction') || genres.includes('biography'),
  'chance.12': ({ tags }) => tags.includes('short_stories'),
  'chance.13': ({ genres }) => genres.includes('graphic_novel'),
  [putDownCard]: ({ status }) => status === 'dnf' || status === 'paused',
  'chance.20': hasNumberInTitle,
  'chance.25': ({ format }) => format === 'ebook' || format === 'audio',
  'extra.10': userBook => bookTarotColour(userBook) === 'pink',
  'extra.15': hasPages(pages => pages > 500),
  'extra.17': hasWords(1),
  // A card whose letter hasn't been filled in matches no book.
  [letterCard]: (userBook, { v }) => !!v && titleInitial(userBook) === v,
  'extra.21': hasPages(pages => pages < 300),
  [colourCard]: (userBook, { v }) => !!v && bookTarotColour(userBook) === v,
}

/**
 * The key is the card's set, not the chosen deck, so an `extra` card drawn from the fantasy deck
 * has no genres to fall back on. The same goes for `mood` and `chance`, whose cards give `match`
 * or `none`, but not `deck`.
 */
export const tarotDeckGenres: Partial<Record<TarotSet, readonly Genre[]>> = {
  fantasy: ['fantasy', 'romantasy', 'cozy_fantasy'],
  thriller: ['thriller', 'crime'],
}

/**
 * `year` is the current year for rules about age: with 2026, `chance.4` accepts books from 1926 or
 * earlier.
 */
export function matchTarotCard(
  card: TarotCard, tbrBooks: readonly UserBook[], putDownBooks: readonly UserBook[], year: number,
): TarotMatch {
  const id = tarotCardId(card)
  const rule = tarotMatchRules[id]
  // Only the candidates for the rule change here; the genre fallback below uses the TBR for this
  // card too.
  const candidates = id === putDownCard ? putDownBooks : tbrBooks
  const matchingBooks = rule ? candidates.filter(userBook => rule(userBook, card, year)) : []
  if (matchingBooks.length) return { kind: 'match', books: matchingBooks }

  const deckGenres = tarotDeckGenres[card.set] ?? []
  // One shared genre is enough, and an empty `deckGenres` selects nothing.
  const deckBooks = tbrBooks.filter(({ genres }) => genres.some(genre => deckGenres.includes(genre)))
  return deckBooks.length ? { kind: 'deck', books: deckBooks } : { kind: 'none', books: [] }
}
