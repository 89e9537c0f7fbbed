import { bingoLines } from '@contract/bingo'
import { daysBetween } from '@contract/days'
import type { ChallengeKind } from '@contract/keys'
import type { BookBrief, Challenge, Day, Id, SeasonChallenge } from '@contract/records'
import { seasonOf } from '@contract/seasons'

/** A book of a challenge. Private books are never shown in the image or counted in its figures. */
export interface ShareBook {
  id: Id
  title: string
  author: string | null
  coverUrl: string | null
  coverTint: string | null
  finishedOn: Day | null
  shareable: boolean
}

/** Progress of a challenge as others may see it, not counting private books. */
export interface ChallengeShare {
  kind: ChallengeKind | 'season'
  done: number
  /** 0 if no reading goal is set. */
  total: number
  finished: boolean
  finishedOn: Day | null
  /** Days from its start to the day on which it was finished, including both. */
  days: number | null
  /** Slots of the board. */
  tiles: { key: string, done: boolean }[]
  /** Number of full bingo lines. */
  lines: number
  onTrack: boolean
  /** All books to choose from, including private ones, which can't be selected. */
  books: ShareBook[]
}

export const daysInclusive = (from: Day, to: Day) => daysBetween(from, to) + 1

const shareBook = ({ book, shareable }: { book: BookBrief, shareable: boolean }): ShareBook => ({
  id: book.userBookId, title: book.title, author: book.author ?? null, coverUrl: book.coverUrl ?? null,
  coverTint: book.coverTint ?? null, finishedOn: book.finishedOn ?? null, shareable,
})

/** Start of a challenge: that of the season for season cards, otherwise of the year. */
const startOf = ({ template, endsOn, year }: Challenge): Day =>
  template === 'season' ? seasonOf(endsOn).start : `${year}-01-01`

export function buildChallengeShare(challenge: Challenge): ChallengeShare {
  const standing = challenge.kind === 'count' ? goalStanding(challenge) : boardStanding(challenge)
  const { finishedOn } = standing
  return { ...standing, kind: challenge.kind, days: finishedOn ? daysInclusive(startOf(challenge), finishedOn) : null }
}

type Standing = Omit<ChallengeShare, 'kind' | 'days'>

function goalStanding({ books, count }: Challenge): Standing {
  const shown = books.map(shareBook)
  const days = shown.filter(book => book.shareable).map(book => book.finishedOn ?? '').sort()
  const total = count?.target ?? 0
  const finishedOn = days[total - 1] || null
  const expected = count ? count.read - count.ahead : 0
  return {
    done: days.length, total, finished: !!finishedOn, finishedOn, tiles: [], lines: 0,
    onTrack: days.length + 0.5 >= expected, books: shown,
  }
}

function boardStanding({ kind, slots, books }: Challenge): Standing {
  const shareable = new Set(books.filter(book => book.shareable).map(({ book }) => book.userBookId))
  const tiles = slots.map(({ key, book }) => ({ key, done: !!book && shareable.has(book.userBookId) }))
  const done = tiles.filter(tile => tile.done).length
  const finished = done > 0 && done === tiles.length
  const placed = new Set(slots.map(({ book }) => book?.userBookId))
  const shown = books.map(shareBook).filter(({ id }) => placed.has(id))
    .sort((a, b) => (b.finishedOn ?? '').localeCompare(a.finishedOn ?? ''))
  return {
    done, total: tiles.length, finished, finishedOn: finished ? shown[0]?.finishedOn ?? null : null, tiles,
    lines: kind === 'bingo' ? bingoLines(tiles.map(tile => tile.done)).lines : 0,
    onTrack: true, books: shown,
  }
}

export function buildSeasonShare(season: SeasonChallenge): ChallengeShare {
  const { done, total, needed, badgeEarned, tasks, start, books } = season
  const days = tasks.flatMap(({ doneOn }) => doneOn ?? []).sort()
  const finishedOn = badgeEarned ? days[Math.min(needed, days.length) - 1] ?? null : null
  return {
    kind: 'season', done, total, finished: badgeEarned, finishedOn, tiles: [], lines: 0, onTrack: true,
    days: finishedOn ? daysInclusive(start, finishedOn) : null,
    books: books.map(shareBook),
  }
}
