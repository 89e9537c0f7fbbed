import { bingoLines } from '@contract/bingo'
import { daysBetween } from '@contract/days'
import type { ChallengeKind } from '@contract/keys'
import type { BookBrief, Challenge, Day, Id, SeasonChallenge } from '@contract/records'
import { seasonOf } from '@contract/seasons'

/** A book of a challenge. Private books are never shown in the image, and count only for the tasks of a season. */
export interface ShareBook {
  id: Id
  title: string
  author: string | null
  coverUrl: string | null
  coverTint: string | null
  finishedOn: Day | null
  shareable: boolean
}

/** Progress of a challenge in its share image. Private books count only for the tasks of a season. */
export interface ChallengeShare {
  kind: ChallengeKind | 'season'
  done: number
  /** 0 if no reading goal is set. */
  total: number
  finished: boolean
  finishedOn: Day | null
  /** Days from the start of the challenge to the day on which it was finished, including both. */
  days: number | null
  /** Slots of the board. A slot with a private book counts as empty. */
  tiles: { key: string, done: boolean }[]
  /** Number of full bingo lines. */
  lines: number
  onTrack: boolean
  /** All books of the challenge. Private ones are listed, but can't be chosen for the image. */
  books: ShareBook[]
}

export const daysInclusive = (from: Day, to: Day) => daysBetween(from, to) + 1

const shareBook = ({ book, shareable }: { book: BookBrief, shareable: boolean }): ShareBook => ({
  id: book.userBookId, title: book.title, author: book.author ?? null, coverUrl: book.coverUrl ?? null,
  coverTint: book.coverTint ?? null, finishedOn: book.finishedOn ?? null, shareable,
})

/** First day of a challenge: that of its season for season cards, otherwise 1 January. */
const startOf = ({ template, endsOn, year }: Challenge): Day =>
  template === 'season' ? seasonOf(endsOn).start : `${year}-01-01`

export function buildChallengeShare(challenge: Challenge): ChallengeShare {
  const progress = challenge.kind === 'count' ? publicGoalProgress(challenge) : publicBoardProgress(challenge)
  const { finishedOn } = progress
  return { ...progress, kind: challenge.kind, days: finishedOn ? daysInclusive(startOf(challenge), finishedOn) : null }
}

type PublicProgress = Omit<ChallengeShare, 'kind' | 'days'>

function publicGoalProgress({ books, count: goal }: Challenge): PublicProgress {
  const shareBooks = books.map(shareBook)
  const publicBooks = shareBooks.filter(book => book.shareable)
  const done = publicBooks.length
  const target = goal?.target ?? 0
  const targetReachedOn = findTargetReachedDay(publicBooks, target)
  const booksExpectedByToday = goal ? goal.read - goal.ahead : 0
  const toleranceInBooks = 0.5
  return {
    done, total: target, finished: !!targetReachedOn, finishedOn: targetReachedOn,
    onTrack: done + toleranceInBooks >= booksExpectedByToday,
    tiles: [], lines: 0, books: shareBooks,
  }
}

function findTargetReachedDay(books: readonly ShareBook[], target: number): Day | null {
  const finishDays = books.flatMap(({ finishedOn }) => finishedOn ?? []).sort()
  const undatedBooks = books.length - finishDays.length
  return finishDays[target - undatedBooks - 1] ?? null
}

function publicBoardProgress({ kind, slots, books }: Challenge): PublicProgress {
  const publicBookIds = new Set(books.filter(book => book.shareable).map(({ book }) => book.userBookId))
  const tiles = slots.map(({ key, book }) => ({ key, done: !!book && publicBookIds.has(book.userBookId) }))
  const doneCount = tiles.filter(tile => tile.done).length
  const isFinished = doneCount > 0 && doneCount === tiles.length
  const lineCount = kind === 'bingo' ? bingoLines(tiles.map(tile => tile.done)).lines : 0

  const booksOnBoard = booksInSlotsLatestFirst(books, slots)
  const latestFinishDay = booksOnBoard[0]?.finishedOn ?? null
  return {
    done: doneCount, total: tiles.length, finished: isFinished, finishedOn: isFinished ? latestFinishDay : null,
    tiles, lines: lineCount, onTrack: true, books: booksOnBoard,
  }
}

function booksInSlotsLatestFirst(books: Challenge['books'], slots: Challenge['slots']): ShareBook[] {
  const idsInSlots = new Set(slots.map(({ book }) => book?.userBookId))
  return books.map(shareBook)
    .filter(({ id }) => idsInSlots.has(id))
    .sort((a, b) => (b.finishedOn ?? '').localeCompare(a.finishedOn ?? ''))
}

export function buildSeasonShare(challenge: SeasonChallenge): ChallengeShare {
  const { done, total, needed, badgeEarned, tasks, start, books } = challenge
  const completionDays = tasks.flatMap(({ doneOn }) => doneOn ?? []).sort()
  const dayOfLastNeededTask = completionDays[Math.min(needed, completionDays.length) - 1] ?? null
  const finishedOn = badgeEarned ? dayOfLastNeededTask : null
  return {
    kind: 'season', done, total, finished: badgeEarned, finishedOn, tiles: [], lines: 0, onTrack: true,
    days: finishedOn ? daysInclusive(start, finishedOn) : null,
    books: books.map(shareBook),
  }
}
