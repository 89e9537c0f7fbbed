/*
 * Draws tarot cards at random and remembers the latest ones of each deck, so that they don't come
 * up again too soon. A caller reads the recent ids, draws with them, lets `fillTarotValue` add a
 * letter or colour, and stores the list that `rememberTarotDraw` returns. The source of randomness
 * is a parameter, so tests can fix the result.
 */
import type { UserBook } from '@contract/records'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { colourCard, letterCard, tarotCardId, tarotDeckCards, type TarotCard, type TarotDeck } from './cards'
import { bookTarotColour, tarotColourKeys } from './colours'
import { randomIndex, type RandomIndex } from './randomIndex'
import { titleInitial } from './titles'

/** Number of latest cards that aren't drawn again. */
const cardsRemembered = 5
const storageKey = 'ruvo.tarotRecent'

/** Reads the latest cards of each deck, the oldest first. */
function storedDraws(): Partial<Record<TarotDeck, unknown>> {
  const stored = readStoredJson<object>(storageKey)
  // Valid JSON can still be a number or an array, which counts as no draws.
  return stored && typeof stored === 'object' && !Array.isArray(stored) ? stored : {}
}

export function readTarotRecent(deck: TarotDeck): string[] {
  const recent = storedDraws()[deck]
  return Array.isArray(recent) ? recent : []
}

export function writeTarotRecent(deck: TarotDeck, ids: readonly string[]) {
  // The stored draws are spread first, so that the lists of other decks survive.
  writeStoredJson(storageKey, { ...storedDraws(), [deck]: ids })
}

/**
 * Moves a repeated card to the end: after 2, 3, 4, 5, 6, drawing 4 gives 2, 3, 5, 6, 4.
 */
export const rememberTarotDraw = (recent: readonly string[], card: TarotCard): string[] =>
  [...recent.filter(id => id !== tarotCardId(card)), tarotCardId(card)].slice(-cardsRemembered)

export function drawTarotCard(
  deck: TarotDeck, recent: readonly string[], random: RandomIndex = randomIndex,
): TarotCard {
  // At most 5 of at least 49 cards drop out, so `possibleCards` can't become empty.
  const excludedIds = recent.slice(-cardsRemembered)
  const possibleCards = tarotDeckCards(deck).filter(card => !excludedIds.includes(tarotCardId(card)))
  return pickRandom(possibleCards, random)
}

/**
 * Used when no TBR title offers a letter. Q, U, V, X, Y and Z are left out, but can still come
 * from a title.
 */
const possibleInitials = [...'ABCDEFGHIJKLMNOPRSTW']

/** Chooses the letter or colour of a card, if possible one that matches a book on the TBR. */
export function fillTarotValue(
  card: TarotCard, tbrBooks: readonly UserBook[], random: RandomIndex = randomIndex,
): TarotCard {
  const withRandomValue = (valueOfBook: (book: UserBook) => string | null, allValues: readonly string[]) => {
    // The set makes a value count once, however many books share it.
    const tbrValues = [...new Set(tbrBooks.map(valueOfBook))].filter(value => value !== null)
    const value = pickRandom(tbrValues.length ? tbrValues : allValues, random)
    return { ...card, v: value }
  }
  switch (tarotCardId(card)) {
    case letterCard: return withRandomValue(titleInitial, possibleInitials)
    case colourCard: return withRandomValue(bookTarotColour, tarotColourKeys)
    default: return card
  }
}

/**
 * `items` must not be empty, or the cast would hide an undefined result.
 */
const pickRandom = <Item>(items: readonly Item[], random: RandomIndex) => items[random(items.length)] as Item
