import { and, eq, gt, sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day, Id } from '@contract/records'
import { utcDay } from '../clock'
import { firstRow, type Db } from '../db'
import { dayRules, stamps } from '../db/schema'
import { writeSettings } from '../db/write'
import { loadCalendar } from './calendar'
import type { DayRule } from './readingDays'

/**
 * Adds the stamps earned since a day. Call it in the transaction of every write that adds reading to that day. Later
 * days are checked as well: if a page is corrected, pages can move from one day to another, which then earns a stamp.
 */
export async function awardStamps(tx: Db, reader: Id, since: Day) {
  const { daysMissingStamp } = await loadCalendar(tx, reader, since, addDays(utcDay(), 1))
  if (!daysMissingStamp.length) return
  await tx.insert(stamps).values(daysMissingStamp.map(day => ({ userId: reader, day }))).onConflictDoNothing()
}

/** Changes the rules for earning a stamp from `today` on. Earlier days keep theirs. */
export async function changeDayRules(tx: Db, reader: Id, today: Day, change: Partial<Omit<DayRule, 'day'>>) {
  await writeSettings(tx, reader, change)
  const firstDay = await firstDayToChange(tx, reader, today)
  // After a flight west, an earlier change may be dated a day ahead.
  await tx.delete(dayRules).where(and(eq(dayRules.userId, reader), gt(dayRules.day, firstDay)))
  await tx.execute(sql`
    insert into day_rules (user_id, day, threshold, daily_goal_minutes, freezes)
    select user_id, ${firstDay}, threshold, daily_goal_minutes, freezes
    from reader_settings where reader_settings.user_id = ${reader}
    on conflict (user_id, day) do update set threshold = excluded.threshold,
      daily_goal_minutes = excluded.daily_goal_minutes, freezes = excluded.freezes`)
  await awardStamps(tx, reader, today)
}

/**
 * Before a reader has read anything, a change replaces their very first rules. New readers choose a goal before their
 * time zone is known, so their first evening may still be the day before `today`.
 */
async function firstDayToChange(tx: Db, reader: Id, today: Day): Promise<Day> {
  const firstRuleBeforeReading = await firstRow<{ day: Day | null }>(tx, sql`
    select min(day)::text as day from day_rules where day_rules.user_id = ${reader}
      and not exists (select from reading_log where reading_log.user_id = ${reader})
      and not exists (select from stamps where stamps.user_id = ${reader})`)
  return firstRuleBeforeReading?.day ?? today
}
