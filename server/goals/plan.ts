/*
 * Loads and saves a reader's goals for a year and forecasts how many books they will finish.
 * Loading joins the reader's settings, which aren't tied to a year, with the optional goal row of
 * that year, and adds figures for the year before. Saving writes the goal row, the daily minutes
 * and the challenge, then awards badges, all in one transaction.
 */
import { and, eq, sql } from 'drizzle-orm'
import { addDays, daysBetween, daysInYear } from '@contract/days'
import type { Day, GoalPlan, Id } from '@contract/records'
import { awardBadges } from '../badges/award'
import { firstRow, type Db } from '../db'
import { challenges, yearGoals } from '../db/schema'
import {
  countFinished, limitToYear, forecast, signUpDay, countMinutesRead, paceDays, toHours, type BookGoal,
} from '../figures'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { changeDayRules } from '../streak'

/** How many books the reader wants to finish in a year; null without a goal. */
export async function loadBookGoal(db: Db, reader: Id, year: number): Promise<number | null> {
  const [goal] = await db.select({ books: yearGoals.booksPerYear }).from(yearGoals)
    .where(and(eq(yearGoals.userId, reader), eq(yearGoals.year, year)))
  return goal?.books ?? null
}

export async function forecastBooks(db: Db, reader: Id, plan: BookGoal, today: Day): Promise<number> {
  const finishedRecently = await estimateRecentBooks(db, reader, plan, today)
  const finishedThisYear = await countFinished(db, { reader }, limitToYear({ to: today }, plan.year))
  return forecast(plan.year, today, finishedThisYear, finishedRecently)
}

/** Books finished in the last 90 days. The pace before sign-up is unknown, so that of the goal is assumed, if any. */
async function estimateRecentBooks(db: Db, reader: Id, plan: BookGoal, today: Day): Promise<number> {
  const { year, goal, joinedOn } = plan
  // The window includes today, so it starts 89 days earlier: for 2025-03-12 it opens on
  // 2024-12-13.
  const firstDay = addDays(today, 1 - paceDays)
  if (!goal) return countFinished(db, { reader }, { from: firstDay, to: today })

  // This is zero for a reader who joined before the window, so nothing is assumed and only
  // finished books count.
  const daysBeforeSignUp = Math.max(0, daysBetween(firstDay, joinedOn))
  const assumedBooksBeforeSignUp = daysBeforeSignUp * goal / daysInYear(year)
  // Counting starts at sign-up, since books entered with earlier finish days would otherwise come
  // on top of the assumed ones.
  const booksSinceSignUp = await countFinished(db, { reader }, { from: addDays(firstDay, daysBeforeSignUp), to: today })
  return booksSinceSignUp + assumedBooksBeforeSignUp
}

export async function loadGoalPlan(db: Db, reader: Id, year: number, today: Day): Promise<GoalPlan> {
  type StoredGoals = Pick<GoalPlan, 'dailyMinutes' | 'booksPerYear' | 'pagesPerWeek'> & Pick<BookGoal, 'joinedOn'>
  // The left join still returns the daily minutes if the year has no goal row; both other goals
  // are then null. `joinedOn` is split off because only the forecast needs it, not the response.
  const { joinedOn, ...goals } = requireFound(await firstRow<StoredGoals>(db, sql`
    select daily_goal_minutes as "dailyMinutes", books_per_year as "booksPerYear", pages_per_week as "pagesPerWeek",
      ${signUpDay} as "joinedOn"
    from reader_settings join users on users.id = reader_settings.user_id left join year_goals
      on year_goals.user_id = reader_settings.user_id and year_goals.year = ${year}
    where reader_settings.user_id = ${reader}`))
  const prevYear = year - 1
  const periodOfPrevYear = limitToYear({}, prevYear)
  return {
    ...goals,
    year,
    prevYear,
    prevBooks: await countFinished(db, { reader }, periodOfPrevYear),
    prevHours: toHours(await countMinutesRead(db, { reader }, periodOfPrevYear)),
    forecast: await forecastBooks(db, reader, { year, goal: goals.booksPerYear, joinedOn }, today),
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
    // An omitted `pagesPerWeek` isn't part of the update and keeps its value, while an explicit
    // null overwrites it.
    await tx.insert(yearGoals).values({ userId: reader, year, ...goals })
      .onConflictDoUpdate({ target: [yearGoals.userId, yearGoals.year], set: goals })
    await changeDayRules(tx, reader, today, { dailyGoalMinutes: dailyMinutes })
    if (goals.booksPerYear) await startGoalChallenge(tx, reader, year)
    await awardBadges(tx, reader, { today })
  })
}

/** Starts the challenge that belongs to a year's reading goal, unless there is one already. */
async function startGoalChallenge(tx: Db, reader: Id, year: number) {
  // Raising a goal from 12 to 24 books finds the existing row and inserts nothing. Challenges of
  // other kinds don't count as a match.
  const [existing] = await tx.select({ id: challenges.id }).from(challenges)
    .where(and(eq(challenges.userId, reader), eq(challenges.year, year), eq(challenges.kind, 'count'))).limit(1)
  if (!existing) await tx.insert(challenges).values({ userId: reader, year, kind: 'count' })
}
