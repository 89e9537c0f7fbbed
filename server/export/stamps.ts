import { sql } from 'drizzle-orm'
import type { Day, DayStamp, Id } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { loadCalendar } from '../streak'

interface ExportedStamp extends DayStamp {
  /** The title of the book that was read on that day. */
  title: string | null
}

/** Returns all days with a stamp, and all days off so far. */
export async function loadStampRows(db: Db, reader: Id, today: Day): Promise<ExportedStamp[]> {
  const firstStamp = await firstRow<{ day: Day | null }>(db, sql`
    select min(day)::text as day from stamps where user_id = ${reader}`)
  if (!firstStamp?.day) return []
  const calendar = await loadCalendar(db, reader, firstStamp.day, today)
  const books = await rows<{ id: Id, title: string }>(db, sql`
    select user_books.id, title from user_books where user_id = ${reader}`)
  const titleById = new Map(books.map(({ id, title }) => [id, title]))
  const titleOn = (day: Day) => titleById.get(calendar.summaryOn(day).userBookId ?? '') ?? null
  // The days off after the last stamp can include today and later days, which have another state until they are over.
  const isStampOrDayOff = ({ state }: DayStamp) => state === 'stamp' || state === 'freeze'
  return calendar.readingDays.stampsAndDaysOff.map(day => calendar.dayStamp(day, today))
    .filter(isStampOrDayOff)
    .map(stamp => ({ ...stamp, title: titleOn(stamp.date) }))
}
