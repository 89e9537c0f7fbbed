import { bingoLines } from '@contract/bingo'
import type { ChallengeSummary, Day, Id } from '@contract/records'
import type { Db } from '../db'
import { booksAhead } from '../figures'
import { loadBoardBooks, type BoardBook } from './boardBooks'
import { boardOf, fillBoard, type FilledSlot, type BoardSlot } from './boards'
import { periodOf, type StoredChallenge } from './storedChallenges'

/** The progress of a challenge. It isn't stored but calculated from the finished books, so it is always up to date. */
export interface ChallengeProgress {
  challenge: StoredChallenge
  /** The books that count, newest first. */
  books: BoardBook[]
  slots: BoardSlot[]
  filledSlots: Map<string, FilledSlot>
  done: number
  total: number
  lines: number
  isComplete: boolean
  endsOn: Day
}

function progressOf(challenge: StoredChallenge, finishedBooks: readonly BoardBook[]): ChallengeProgress {
  const { from, to } = periodOf(challenge)
  const books = finishedBooks.filter(({ finishedOn }) => finishedOn >= from && finishedOn <= to)
  const board = boardOf(challenge)
  const filledSlots = fillBoard(board, challenge.picks, books)
  const isReadingGoal = challenge.kind === 'count'
  const done = isReadingGoal ? books.length : filledSlots.size
  const total = isReadingGoal ? challenge.goal ?? 0 : board.slots.length
  const isFilled = ({ key }: BoardSlot) => filledSlots.has(key)
  return {
    challenge, books, filledSlots, done, total,
    slots: board.slots,
    lines: challenge.kind === 'bingo' ? bingoLines(board.slots.map(isFilled)).lines : 0,
    isComplete: total > 0 && done >= total,
    endsOn: to,
  }
}

/** Calculates the progress of several challenges with a single query for their books. */
export async function loadChallengeProgress(
  db: Db, reader: Id, challenges: readonly StoredChallenge[],
): Promise<ChallengeProgress[]> {
  const cards = challenges.filter(({ kind, template }) => kind === 'bingo' && template !== 'custom')
  const books = await loadBoardBooks(db, reader, challenges.map(periodOf), cards.map(periodOf))
  return challenges.map(challenge => progressOf(challenge, books))
}

/** The day on which a completed challenge was completed. The books are sorted, newest first. */
export function completedOn({ challenge, books, filledSlots, total }: ChallengeProgress): Day {
  const bookIdsOnBoard = new Set([...filledSlots.values()].map(({ bookId }) => bookId))
  const lastNeededBook = challenge.kind === 'count' ? books.at(-total) : books.find(({ id }) => bookIdsOnBoard.has(id))
  return lastNeededBook?.finishedOn ?? ''
}

/** How many books a reading goal is ahead of its schedule. */
export const booksAheadOfSchedule = ({ challenge, books }: ChallengeProgress, today: Day): number =>
  booksAhead(challenge, today, books.map(({ finishedOn }) => finishedOn))

const isOnTrack = (progress: ChallengeProgress, today: Day) =>
  progress.challenge.kind === 'count' && progress.total > 0 && booksAheadOfSchedule(progress, today) >= 0

/** Readers can't name their challenges, so clients show the name of the kind. */
const noOwnTitle = ''

export function summaryOf(progress: ChallengeProgress, today: Day): ChallengeSummary {
  const { challenge, done, total, lines, isComplete, endsOn } = progress
  const { id, kind, template, season, year, isArchived } = challenge
  const unarchivedStatus = isComplete ? 'completed' : 'active'
  return {
    id, kind, template, season, endsOn, title: noOwnTitle, year, done, total, lines,
    percent: total ? Math.min(100, Math.round(100 * done / total)) : 0,
    status: isArchived ? 'archived' : unarchivedStatus,
    onTrack: isOnTrack(progress, today),
  }
}
