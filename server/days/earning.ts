import { sql } from 'drizzle-orm'
import type { Day, Id } from '@contract/records'
import type { Db } from '../db'
import { dayRules, readerSettings, stamps } from '../db/schema'
import { calendar } from './calendar'

/** Gives a day its stamp when enough was read. Follows every write that adds reading to the day, in its transaction. */
export async function earnStamp(tx: Db, reader: Id, day: Day) {
  const read = await calendar(tx, reader, day)
  if (read.days.isStamped(day) || !read.earnsStamp(day)) return
  await tx.insert(stamps).values({ userId: reader, day }).onConflictDoNothing()
}

/**
 * Keeps what makes a day count as it now stands in the settings, from `today` on. Follows every change of threshold,
 * daily goal or free days, in its transaction, and a sign-up. Earlier days stay as they were; today is judged anew.
 */
export async function keepDayRule(tx: Db, reader: Id, today: Day) {
  // A reader who flies west can be a day behind an earlier change.
  await tx.execute(sql`delete from ${dayRules} where ${dayRules.userId} = ${reader} and ${dayRules.day} > ${today}`)
  await tx.execute(sql`
    insert into ${dayRules} (user_id, day, threshold, daily_goal_minutes, freezes)
    select user_id, ${today}, threshold, daily_goal_minutes, freezes
    from ${readerSettings} where ${readerSettings.userId} = ${reader}
    on conflict (user_id, day) do update set threshold = excluded.threshold,
      daily_goal_minutes = excluded.daily_goal_minutes, freezes = excluded.freezes`)
  await earnStamp(tx, reader, today)
}
