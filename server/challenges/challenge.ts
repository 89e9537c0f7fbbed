/*
 * Builds what the API returns for a single challenge by joining its stored settings, its computed
 * progress and the reader's book records. The challenge is loaded first, its progress is worked
 * out from it, and the book records are then fetched by the ids in that progress. Slots and books
 * share one map of these records. The letters for books on the TBR come from the same letter
 * function as those of finished books.
 */
import { sql } from 'drizzle-orm'
import type { BookBrief, Challenge, CountPart, Day, Id, TbrLetters } from '@contract/records'
import type { Db } from '../db'
import { loadBookBriefs, perMonth } from '../figures'
import { forecastBooks } from '../goals/plan'
import { requireFound } from '../http/errors'
import { loadTbrTitles } from './boardBooks'
import { letterOf, type BoardSlot, type FilledSlot } from './boards'
import { booksAheadOfSchedule, loadChallengeProgress, summaryOf, type ChallengeProgress } from './progress'
import { loadStoredChallenges, type StoredChallenge } from './storedChallenges'

export async function requireChallenge(db: Db, reader: Id, id: Id): Promise<StoredChallenge> {
  // An id without a match leaves `challenge` undefined, which requireFound deals with, so callers
  // needn't check for it.
  const [challenge] = await loadStoredChallenges(db, reader, sql`challenges.id = ${id}`)
  return requireFound(challenge)
}

/** Builds the response to every request that reads or changes a challenge. */
export async function buildChallenge(db: Db, reader: Id, id: Id, today: Day): Promise<Challenge> {
  const stored = await requireChallenge(db, reader, id)
  const progress = requireFound((await loadChallengeProgress(db, reader, [stored]))[0])
  const bookRecords = await loadBookBriefs(db, reader, progress.books.map(book => book.id))
  // Progress refers to books by the reader's copy, not by the work, so the map needs `userBookId`
  // as its key.
  const recordById = new Map(bookRecords.map(book => [book.userBookId, book]))
  const { skipArticles, template, custom } = stored
  return {
    ...summaryOf(progress, today),
    stoppedCustomTexts: await findStoppedCustomTexts(db, reader, stored),
    config: { skipArticles, ...(template && { template }), ...(custom && { custom }) },
    count: stored.kind === 'count' ? await buildCountPart(db, reader, progress, bookRecords, today) : null,
    slots: progress.slots.map(slot => buildSlot(slot, progress.filledSlots.get(slot.key), recordById)),
    books: progress.books.flatMap(finishedBook => {
      const book = recordById.get(finishedBook.id)
      const { coverColour, isPrivate } = finishedBook
      // A book without a record is dropped from the list. The letter is worked out for every kind
      // of challenge, not just for alphabet boards.
      return book ? [{ book, letter: letterOf(finishedBook, stored), color: coverColour, shareable: !isPrivate }] : []
    }),
  }
}

/**
 * The texts of the year's newest custom card if it was stopped. Editing a custom card archives it, too, but then the
 * edited version is the newest.
 */
async function findStoppedCustomTexts(db: Db, reader: Id, { kind, template, year }: StoredChallenge) {
  if (kind !== 'bingo' || template === 'custom') return null
  const [newestCard] = await loadStoredChallenges(db, reader, sql`template = 'custom' and challenges.year = ${year}`)
  // Null if the year has no custom card or its newest one is still in use.
  return newestCard?.isArchived ? newestCard.custom : null
}

export async function loadTbrLetters(db: Db, reader: Id, id: Id): Promise<TbrLetters> {
  const challenge = await requireChallenge(db, reader, id)
  const books = await loadTbrTitles(db, reader)
  // Keyed by work. A title without a letter stays in the result with an empty string.
  return Object.fromEntries(books.map(book => [book.workId, letterOf(book, challenge)]))
}

function buildSlot(
  { key, auto, prompt, text }: BoardSlot, filledSlot: FilledSlot | undefined, recordById: Map<Id, BookBrief>,
): Challenge['slots'][number] {
  if (!filledSlot) return { key, source: '', book: null, auto, prompt, text }
  const source = filledSlot.byHand ? 'manual' : 'auto'
  // If the record is missing, the slot still says how it was filled, but has no book.
  return { key, source, book: recordById.get(filledSlot.bookId) ?? null, auto, prompt, text }
}

const maxLatestBooks = 6

async function buildCountPart(
  db: Db, reader: Id, progress: ChallengeProgress, bookRecords: BookBrief[], today: Day,
): Promise<CountPart> {
  const { challenge, books } = progress
  const ahead = booksAheadOfSchedule(progress, today)
  // Without a goal, or with a goal of 0, this is false. Being exactly on schedule (`ahead` is 0)
  // is enough.
  const onTrack = !!challenge.goal && ahead >= 0
  const booksAtRecentPace = await forecastBooks(db, reader, challenge, today)
  return {
    target: challenge.goal,
    read: books.length,
    ahead,
    // A reader who is on schedule is expected to reach the goal, even if the last weeks were slow.
    forecast: onTrack ? Math.max(challenge.goal ?? 0, booksAtRecentPace) : booksAtRecentPace,
    onTrack,
    perMonth: perMonth(books),
    latest: bookRecords.slice(0, maxLatestBooks),
  }
}
