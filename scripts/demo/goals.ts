/*
 * Inserts a reader's yearly goals and the challenges that go with them, dated in the past. The
 * start days go through `noonOf`, which never returns a time later than now, so a challenge can't
 * begin in the future, even on 1 January.
 */
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import type { Db } from '../../server/db'
import { challenges, yearGoals } from '../../server/db/schema'
import { noonOf } from './library'
import type { DemoReader } from './reader'

/** Sets the goals of each year and starts their challenges at its beginning, so that badges are earned on the way. */
export async function setGoals(tx: Db, userId: string, { goals = [], joinedDaysAgo }: DemoReader, today: Day) {
  if (!goals.length) return
  const thisYear = Number(today.slice(0, 4))
  const joinedOn = addDays(today, -joinedDaysAgo)
  // The index is the number of years back: in 2025, `[24, 20]` becomes 24 books for 2025 and 20
  // for 2024.
  const yearlyGoals = goals.map((booksPerYear, yearsAgo) => ({ userId, year: thisYear - yearsAgo, booksPerYear }))
  await tx.insert(yearGoals).values(yearlyGoals)
  await tx.insert(challenges).values(yearlyGoals.map(({ year }) => {
    const usualStart = `${year}-01-02`
    // ISO days sort as strings, so `>` picks the later one. Someone who joined on 2025-02-19
    // starts the challenge of 2025 on that day, not on 2 January.
    const startedOn = joinedOn > usualStart ? joinedOn : usualStart
    return { userId, year, kind: 'count' as const, createdAt: noonOf(startedOn) }
  }))
}

/** Starts challenges of this year and last year. `setGoals` has started those for the number of books. */
export async function startChallenges(tx: Db, userId: string, today: Day) {
  const year = Number(today.slice(0, 4))
  const lastYear = year - 1
  const { season, start } = seasonOf(today)
  const secondDayOfSeason = addDays(start, 1)
  const seasonCardStart = noonOf(secondDayOfSeason > today ? today : secondDayOfSeason)
  // The card takes the year in which it started, so a season that began in December keeps that
  // year in January.
  const seasonCardYear = seasonCardStart.getFullYear()
  await tx.insert(challenges).values([
    { userId, year: lastYear, kind: 'color', createdAt: noonOf(`${lastYear}-01-03`) },
    { userId, year: lastYear, kind: 'abc', createdAt: noonOf(`${lastYear}-01-03`) },
    { userId, year, kind: 'genre', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'abc', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'bingo', template: 'classic', createdAt: noonOf(`${year}-01-02`) },
    { userId, year: seasonCardYear, kind: 'bingo', template: 'season', season, createdAt: seasonCardStart },
  ])
}
