import { and, eq, sql } from 'drizzle-orm'
import { addDays, daysBetween, daysInYear } from '@contract/days'
import type { Day, GoalPlan, Id } from '@contract/records'
import { awardBadges } from '../badges/award'
import { firstRow, type Db } from '../db'
import { challenges, yearGoals } from '../db/schema'
import {
  countFinished, limitToYear, forecast, joinedOn, minutesRead, paceDays, toHours, type BookGoal, type FigureFilter,
} from '../figures'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { changeDayRules } from '../streak'

/** How many books the reader wants to finish in a year; null without a goal. */
export async function bookGoal(db: Db, reader: Id, year: number): Promise<number | null> {
  const [goal] = await db.select({ books: yearGoals.booksPerYear }).from(yearGoals)
    .where(and(eq(yearGoals.userId, reader), eq(yearGoals.year, year)))
  return goal?.books ?? null
}

/**
 * The number of books that a reader will finish in a year at their recent pace. For days before they signed up, that
 * pace is unknown. If they have a goal, the pace of that goal is assumed for those days.
 */
export async function bookForecast(db: Db, reader: Id, plan: BookGoal, today: Day): Promise<number> {
  const { year, goal } = plan
  const countBooks = (filter: FigureFilter) => countFinished(db, { reader }, filter)
  const paceStart = addDays(today, 1 - paceDays)
  const daysBeforeJoining = goal ? Math.max(0, daysBetween(paceStart, plan.joinedOn)) : 0
  const assumedBooks = daysBeforeJoining * (goal ?? 0) / daysInYear(year)
  const recentBooks = await countBooks({ from: addDays(paceStart, daysBeforeJoining), to: today }) + assumedBooks
  return forecast(year, today, await countBooks(limitToYear({ to: today }, year)), recentBooks)
}

export async function goalPlan(db: Db, reader: Id, year: number, today: Day): Promise<GoalPlan> {
  type StoredPlan = Pick<GoalPlan, 'dailyMinutes' | 'booksPerYear' | 'pagesPerWeek'> & Pick<BookGoal, 'joinedOn'>
  const { joinedOn: joinDate, ...storedGoals } = requireFound(await firstRow<StoredPlan>(db, sql`
    select daily_goal_minutes as "dailyMinutes", books_per_year as "booksPerYear", pages_per_week as "pagesPerWeek",
      ${joinedOn} as "joinedOn"
    from reader_settings join users on users.id = reader_settings.user_id left join year_goals
      on year_goals.user_id = reader_settings.user_id and year_goals.year = ${year}
    where reader_settings.user_id = ${reader}`))
  const prevYear = year - 1
  return {
    ...storedGoals,
    year,
    prevYear,
    prevBooks: await countFinished(db, { reader }, limitToYear({}, prevYear)),
    prevHours: toHours(await minutesRead(db, { reader }, limitToYear({}, prevYear))),
    forecast: await bookForecast(db, reader, { year, goal: storedGoals.booksPerYear, joinedOn: joinDate }, today),
  }
}

interface Goals {
  year: number
  dailyMinutes: number
  booksPerYear: number | null
  /** If omitted, the saved value is kept. */
  pagesPerWeek?: number | null
}

export function saveGoals(db: Db, reader: Id, { year, dailyMinutes, ...goals }: Goals, today: Day): Promise<void> {
  return libraryTransaction(db, reader, async tx => {
    await tx.insert(yearGoals).values({ userId: reader, year, ...goals })
      .onConflictDoUpdate({ target: [yearGoals.userId, yearGoals.year], set: goals })
    await changeDayRules(tx, reader, today, { dailyGoalMinutes: dailyMinutes })
    if (goals.booksPerYear) await startGoalChallenge(tx, reader, year)
    await awardBadges(tx, reader, { today })
  })
}

/** Starts the challenge that belongs to a year's reading goal, unless there is one already. */
async function startGoalChallenge(tx: Db, reader: Id, year: number) {
  const [existing] = await tx.select({ id: challenges.id }).from(challenges)
    .where(and(eq(challenges.userId, reader), eq(challenges.year, year), eq(challenges.kind, 'count'))).limit(1)
  if (!existing) await tx.insert(challenges).values({ userId: reader, year, kind: 'count' })
}
