import type { IconName } from '@/components/shell/iconPaths'

export const tarotSets = ['fantasy', 'thriller', 'mood', 'chance', 'extra'] as const
export type TarotSet = typeof tarotSets[number]

/** What the reader draws from. The bonus cards of `extra` are mixed into each of them. */
export const tarotDecks = ['fantasy', 'thriller', 'mood', 'chance', 'all'] as const
export type TarotDeck = typeof tarotDecks[number]

export interface TarotCard {
  set: TarotSet
  /** Counted from 1 within its set. */
  n: number
  /** What the card asks for, where that depends on the reader's books: a letter, or a colour's name. */
  v?: string
}

export const tarotMotifs: Record<TarotSet | TarotDeck, IconName> = {
  fantasy: 'sword', thriller: 'keyhole', mood: 'leaf', chance: 'die', all: 'cards', extra: 'star',
}

export const tarotSetSize = (set: TarotSet) => set === 'extra' ? 24 : 25

const cardsOf = (set: TarotSet): TarotCard[] =>
  Array.from({ length: tarotSetSize(set) }, (_, index) => ({ set, n: index + 1 }))

export const tarotDeckCards = (deck: TarotDeck): TarotCard[] =>
  (deck === 'all' ? tarotSets : [deck, 'extra'] as const).flatMap(cardsOf)

export const tarotCardId = ({ set, n }: TarotCard) => `${set}.${n}`

/** The bonus cards that are made for the reader's own books. */
export const letterCard = 'extra.19'
export const colourCard = 'extra.22'
/** It asks for a book that was put down, and none of those is on the TBR. */
export const putDownCard = 'chance.14'
