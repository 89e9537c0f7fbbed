import type { IconName } from '@/components/shell/iconPaths'

export const tarotSets = ['fantasy', 'thriller', 'mood', 'chance', 'extra'] as const
export type TarotSet = typeof tarotSets[number]

/** Decks that the reader can choose. Each also contains the cards of the set `extra`. */
export const tarotDecks = ['fantasy', 'thriller', 'mood', 'chance', 'all'] as const
export type TarotDeck = typeof tarotDecks[number]

export interface TarotCard {
  set: TarotSet
  /** Number of the card within its set, from 1. */
  n: number
  /** A letter or colour that is chosen from the reader's books. */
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

/** Cards whose letter or colour is chosen from the reader's books. */
export const letterCard = 'extra.19'
export const colourCard = 'extra.22'
/** Card that requires a paused or DNF book, which isn't on the TBR. */
export const putDownCard = 'chance.14'
