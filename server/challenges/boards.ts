import { classicBingo, colourSlots, genreSlots, seasonBingo, type BingoPrompt } from '@contract/keys'
import type { Id } from '@contract/records'
import type { BoardBook, BookTitle } from './boardBooks'
import type { StoredChallenge } from './storedChallenges'
import { seasonsInText, titleLetter } from './titles'

export interface BoardSlot {
  key: string
  /** Whether the slot is filled automatically by books that fit. */
  auto: boolean
  prompt: BingoPrompt | null
  text: string | null
}

interface Board {
  slots: BoardSlot[]
  /** The keys of the slots that a book fits, in board order. */
  slotKeysFor: (book: BoardBook) => string[]
}

type Rules = Partial<Record<BingoPrompt, (book: BoardBook, challenge: StoredChallenge) => boolean>>

/** The conditions of squares that are filled automatically. All other squares are filled by the reader. */
const promptRules: Rules = {
  pages_500: book => book.pages > 500,
  short_book: book => book.pages > 0 && book.pages < 200,
  one_day: book => book.days === 1,
  friend_tip: book => book.isFriendTip,
  new_author: book => book.isNewAuthor,
  from_tbr: book => book.wasOnTbr,
  reread: book => book.isReread,
  night: book => book.isNightRead,
  audiobook: book => book.format === 'audio',
  ebook: book => book.format === 'ebook',
  blue_cover: book => book.coverColour === 'blue',
  red_cover: book => book.coverColour === 'red',
  classic: book => book.genres.includes('classics'),
  fantasy: book => book.genres.includes('fantasy'),
  cozy: book => book.genres.includes('cozy_fantasy') || book.genres.includes('feelgood'),
  nonfiction: book => book.genres.includes('nonfiction') || book.genres.includes('biography'),
  century: (book, { year }) => book.firstPublished !== null && book.firstPublished < year - 100,
  season_title: (book, { template, season }) => {
    const seasonsInTitle = seasonsInText(book.title)
    return template === 'season' && season ? seasonsInTitle.includes(season) : seasonsInTitle.length > 0
  },
}

/** The letter that a book fills on an alphabet board. Empty if it fills none. */
export const letterOf = ({ title, languages }: BookTitle, { skipArticles, locale }: StoredChallenge): string =>
  titleLetter(title, { languages, skipArticles, locale })

const alphabet = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']

export function boardOf(challenge: StoredChallenge): Board {
  switch (challenge.kind) {
    case 'count': return { slots: [], slotKeysFor: () => [] }
    case 'abc': return boardByKey(alphabet, book => letterOf(book, challenge))
    case 'color': return boardByKey(colourSlots, book => book.coverColour)
    case 'genre': return boardByKey(genreSlots, book => book.genre)
    case 'bingo': return bingoCard(challenge)
  }
}

/** A board on which each book fits one slot at most. */
function boardByKey(keys: readonly string[], keyOf: (book: BoardBook) => string): Board {
  return {
    slots: keys.map(key => ({ key, auto: true, prompt: null, text: null })),
    slotKeysFor: book => [keyOf(book)].filter(key => keys.includes(key)),
  }
}

function bingoCard(challenge: StoredChallenge): Board {
  if (challenge.template === 'custom') return customCard(challenge.custom ?? [])
  const prompts = challenge.template === 'season' ? seasonBingo : classicBingo
  const slots = prompts.map((prompt, square): BoardSlot =>
    ({ key: String(square), auto: promptRules[prompt] !== undefined, prompt, text: null }))
  const fits = (book: BoardBook, { prompt }: BoardSlot) => prompt && promptRules[prompt]?.(book, challenge)
  return { slots, slotKeysFor: book => slots.filter(slot => fits(book, slot)).map(({ key }) => key) }
}

function customCard(texts: readonly string[]): Board {
  const slots = texts.map((text, square): BoardSlot => ({ key: String(square), auto: false, prompt: 'custom', text }))
  return { slots, slotKeysFor: () => [] }
}

export interface FilledSlot {
  bookId: Id
  byHand: boolean
}

/**
 * Assigns books to the slots of a board so that as many as possible are filled. The reader's picks come first, if their
 * books still count. Each other book, first finished first, takes the first free slot that it fits. If there is none, a
 * book in one of these slots moves to another slot if it can. Pass the newest book first.
 */
export function fillBoard({ slots, slotKeysFor }: Board, picks: Record<string, Id>, books: readonly BoardBook[]) {
  const filledSlots = slotsFilledByHand(slots, picks, books)
  const pickedBookIds = new Set([...filledSlots.values()].map(({ bookId }) => bookId))
  const fittingSlotsByBook = new Map<Id, string[]>()
  for (const book of books.toReversed()) {
    if (pickedBookIds.has(book.id) || filledSlots.size === slots.length) continue
    fittingSlotsByBook.set(book.id, slotKeysFor(book))
    placeBook(book.id, filledSlots, fittingSlotsByBook)
  }
  return filledSlots
}

/** `triedSlots` are those whose books can't move or are just being moved, so that they aren't tried again. */
function placeBook(
  bookId: Id, filledSlots: Map<string, FilledSlot>, fittingSlotsByBook: Map<Id, string[]>,
  triedSlots = new Set<string>(),
): boolean {
  const moveBookElsewhere = (slot: string): boolean => {
    const occupant = filledSlots.get(slot)
    const isMovable = occupant && !occupant.byHand && !triedSlots.has(slot)
    if (!isMovable) return false
    triedSlots.add(slot)
    return placeBook(occupant.bookId, filledSlots, fittingSlotsByBook, triedSlots)
  }
  const fittingSlots = fittingSlotsByBook.get(bookId) ?? []
  const freeSlot = fittingSlots.find(slot => !filledSlots.has(slot))
  const slotForBook = freeSlot ?? fittingSlots.find(slot => moveBookElsewhere(slot))
  if (slotForBook === undefined) return false
  filledSlots.set(slotForBook, { bookId, byHand: false })
  return true
}

function slotsFilledByHand(slots: readonly BoardSlot[], picks: Record<string, Id>, books: readonly BoardBook[]) {
  const filledSlots = new Map<string, FilledSlot>()
  const remainingBooks = new Set(books.map(({ id }) => id))
  for (const { key } of slots) {
    const bookId = picks[key]
    if (bookId && remainingBooks.delete(bookId)) filledSlots.set(key, { bookId, byHand: true })
  }
  return filledSlots
}
