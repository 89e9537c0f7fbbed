import { sql } from 'drizzle-orm'
import type { Day } from '@contract/records'
import { dayMinutes } from '../days'
import { firstRow, rows, type Db } from '../db'
import { readingLog } from '../db/schema'
import { readWithin, type FigureFilter, type Whose } from './filter'

// The minutes of any period are those of its days, so that days, weeks, months and years always add up.

function days(whose: Whose, filter: FigureFilter) {
  return sql`
    select ${readingLog.day}::text as day, ${dayMinutes(sql`sum(${readingLog.seconds})`)} as minutes
    from ${readingLog} where ${readWithin(whose, filter)}
    group by ${readingLog.day}`
}

export function minutesByDay(db: Db, whose: Whose, filter: FigureFilter): Promise<{ day: Day, minutes: number }[]> {
  return rows(db, sql`${days(whose, filter)} order by day`)
}

export async function minutesRead(db: Db, whose: Whose, filter: FigureFilter = {}): Promise<number> {
  const read = await firstRow<{ minutes: number }>(db, sql`
    select coalesce(sum(minutes), 0)::int as minutes from (${days(whose, filter)}) days`)
  return read?.minutes ?? 0
}

/** Whole hours, in every answer: rounded here once, and never again. */
export const toHours = (minutes: number) => Math.round(minutes / 60)
