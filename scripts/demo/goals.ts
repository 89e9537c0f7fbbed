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
  const startOfChallenge = (year: number) => noonOf(joinedOn > `${year}-01-02` ? joinedOn : `${year}-01-02`)
  await tx.insert(yearGoals)
    .values(goals.map((booksPerYear, yearsAgo) => ({ userId, year: thisYear - yearsAgo, booksPerYear })))
  await tx.insert(challenges).values(goals.map((_, yearsAgo) => {
    const year = thisYear - yearsAgo
    return { userId, year, kind: 'count' as const, createdAt: startOfChallenge(year) }
  }))
}

/** Starts one challenge of each kind. */
export async function startChallenges(tx: Db, userId: string, today: Day) {
  const year = Number(today.slice(0, 4))
  const lastYear = year - 1
  const { season, start: seasonStart } = seasonOf(today)
  const seasonChallengeStart = noonOf(addDays(seasonStart, 1) > today ? today : addDays(seasonStart, 1))
  await tx.insert(challenges).values([
    { userId, year: lastYear, kind: 'color', createdAt: noonOf(`${lastYear}-01-03`) },
    { userId, year: lastYear, kind: 'abc', createdAt: noonOf(`${lastYear}-01-03`) },
    { userId, year, kind: 'genre', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'abc', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'bingo', template: 'classic', createdAt: noonOf(`${year}-01-02`) },
    {
      userId, year: seasonChallengeStart.getFullYear(), kind: 'bingo', template: 'season', season,
      createdAt: seasonChallengeStart,
    },
  ])
}
