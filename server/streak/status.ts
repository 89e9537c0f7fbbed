/*
 * Reads and changes a reader's streak settings, and answers both requests with the same status,
 * calculated from the settings row and the reading days. A change runs in one transaction: first
 * the settings, then the day rules and badges if needed, and last the status, so that it shows the
 * result.
 */
import { sql } from 'drizzle-orm'
import type { StreakKind, Threshold } from '@contract/keys'
import type { Day, Id, StreakStatus } from '@contract/records'
import type { StreakChange } from '@contract/requests/streak'
import { awardBadges } from '../badges/award'
import { firstRow, type Db } from '../db'
import { hasValues, writeSettings } from '../db/write'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { changeDayRules, loadReadingDays } from '.'

interface StreakSettings {
  kind: StreakKind
  threshold: Threshold
  freezes: boolean
  reminderEnabled: boolean
  reminderTime: string
}

export async function loadStreakStatus(db: Db, reader: Id, today: Day): Promise<StreakStatus> {
  const settings = requireFound(await firstRow<StreakSettings>(db, sql`
    select streak_kind as kind, threshold, freezes, reminder_enabled as "reminderEnabled",
      reminder_time as "reminderTime"
    from reader_settings where reader_settings.user_id = ${reader}`))
  const days = await loadReadingDays(db, reader)
  // For 2025-03-14, `stampsInMonth` counts from 2025-03-01 up to and including the 14th, while
  // `longest` has no limits.
  return {
    ...settings,
    current: days.streakOfKind(settings.kind, today),
    longest: days.longestStreakOfKind(settings.kind),
    freezesLeft: days.daysOffLeft(today),
    stampsInMonth: days.countStamps(`${today.slice(0, 7)}-01`, today),
    today,
  }
}

export function changeStreakSettings(
  db: Db, reader: Id, { kind, today, ...rules }: StreakChange,
): Promise<StreakStatus> {
  return libraryTransaction(db, reader, async tx => {
    await writeSettings(tx, reader, { streakKind: kind })
    // `kind` is not part of `rules`, so a change of `kind` alone leaves day rules and badges as
    // they are.
    if (hasValues(rules)) {
      await changeDayRules(tx, reader, today, rules)
      await awardBadges(tx, reader, { today })
    }
    return loadStreakStatus(tx, reader, today)
  })
}
