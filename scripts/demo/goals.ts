import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import type { Db } from '../../server/db'
import { challenges, yearGoals } from '../../server/db/schema'
import { noonOf } from './library'
import type { DemoReader } from './reader'

/** Sets the goals of each year and starts their challenges at its beginning, so that badges are earned on the way. */
export async function setGoals(tx: Db, userId: string, { goals = [], joined }: DemoReader, today: Day) {
  const thisYear = Number(today.slice(0, 4))
  const firstDay = addDays(today, -joined)
  const set = goals.map((booksPerYear, ago) => ({ userId, year: thisYear - ago, booksPerYear }))
  if (!set.length) return
  await tx.insert(yearGoals).values(set)
  const startOf = (year: number) => noonOf(firstDay > `${year}-01-02` ? firstDay : `${year}-01-02`)
  await tx.insert(challenges).values(set.map(({ year }) => ({ userId, year, kind: 'count' as const, createdAt: startOf(year) })))
}

/** Starts one challenge of each kind. */
export async function startBoards(tx: Db, userId: string, today: Day) {
  const year = Number(today.slice(0, 4))
  const { season, start } = seasonOf(today)
  const begun = noonOf(addDays(start, 1) > today ? today : addDays(start, 1))
  await tx.insert(challenges).values([
    { userId, year: year - 1, kind: 'color', createdAt: noonOf(`${year - 1}-01-03`) },
    { userId, year: year - 1, kind: 'abc', createdAt: noonOf(`${year - 1}-01-03`) },
    { userId, year, kind: 'genre', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'abc', createdAt: noonOf(`${year}-01-02`) },
    { userId, year, kind: 'bingo', template: 'classic', createdAt: noonOf(`${year}-01-02`) },
    { userId, year: begun.getFullYear(), kind: 'bingo', template: 'season', season, createdAt: begun },
  ])
}
