import { and, eq, gt, sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day, Id } from '@contract/records'
import { utcDay } from '../clock'
import { firstRow, type Db } from '../db'
import { dayRules, stamps } from '../db/schema'
import { writeSettings } from '../db/write'
import { calendar } from './calendar'
import type { DayRule } from './readingDays'

/**
 * Gives a day its stamp when enough was read. Follows every write that adds reading to the day, in its transaction.
 * The days since then are judged as well: a page that an earlier one gives back is theirs.
 */
export async function awardStamps(tx: Db, reader: Id, since: Day) {
  const { daysMissingStamp } = await calendar(tx, reader, since, addDays(utcDay(), 1))
  if (!daysMissingStamp.length) return
  await tx.insert(stamps).values(daysMissingStamp.map(day => ({ userId: reader, day }))).onConflictDoNothing()
}

/** A change of what makes a day count holds from `today` on and judges today anew; earlier days stay as they were. */
export async function changeDayRules(tx: Db, reader: Id, today: Day, change: Partial<Omit<DayRule, 'day'>>) {
  await writeSettings(tx, reader, change)
  const firstDay = await firstDayToChange(tx, reader, today)
  // A reader who flies west can be a day behind an earlier change.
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
 * Who has read nothing yet has no day that must stay as it was. A new reader chooses a goal before we know their time
 * zone, and their first evening may still lie a day behind.
 */
async function firstDayToChange(tx: Db, reader: Id, today: Day): Promise<Day> {
  const rule = await firstRow<{ day: Day | null }>(tx, sql`
    select min(day)::text as day from day_rules where day_rules.user_id = ${reader}
      and not exists (select from reading_log where reading_log.user_id = ${reader})
      and not exists (select from stamps where stamps.user_id = ${reader})`)
  return rule?.day ?? today
}
