import { sql } from 'drizzle-orm'
import type { Day } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { dayMinutes } from '../streak'
import { readingLogConditions, type FigureFilter, type FigureScope } from './filter'

// Minutes are rounded for each day and then added up, so that days, weeks, months and years are always consistent.

function minutesPerDay(scope: FigureScope, filter: FigureFilter) {
  return sql`
    select reading_log.day::text as day, ${dayMinutes(sql`sum(reading_log.seconds)`)} as minutes
    from reading_log where ${readingLogConditions(scope, filter)}
    group by reading_log.day`
}

export function loadMinutesByDay(
  db: Db, scope: FigureScope, filter: FigureFilter,
): Promise<{ day: Day, minutes: number }[]> {
  return rows(db, sql`${minutesPerDay(scope, filter)} order by day`)
}

export async function countMinutesRead(db: Db, scope: FigureScope, filter: FigureFilter = {}): Promise<number> {
  const result = await firstRow<{ minutes: number }>(db, sql`
    select coalesce(sum(minutes), 0)::int as minutes from (${minutesPerDay(scope, filter)}) days`)
  return result?.minutes ?? 0
}

/** Converts minutes to whole hours. All whole hours in responses come from here, so that they never differ. */
export const toHours = (minutes: number) => Math.round(minutes / 60)
