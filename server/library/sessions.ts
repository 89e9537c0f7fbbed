import { and, eq, gt, gte, ne } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Id, ReadingSession, SessionResult } from '@contract/records'
import type { SessionInput } from '@contract/requests/library'
import { awardBadges, badgesOfSession } from '../badges/award'
import { dayLength, now, utcDay } from '../clock'
import { earnStamp } from '../days'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import { ApiError, found } from '../http/errors'
import type { Reading } from './moves'
import { atPage, changedByReading, progressResult, takeUp } from './progress'
import { libraryWrite, ownReading, saveReading } from './readings'

const longestSession = dayLength / 1000

type LogEntry = typeof readingLog.$inferSelect

/**
 * Keeps one session per id. The first save settles its time and its day. A later one, after a lost answer or with the
 * page that the reader has given since, replaces only its pages.
 */
export function saveSession(db: Db, reader: Id, input: SessionInput): Promise<SessionResult> {
  checkDay(input)
  return libraryWrite(db, reader, async tx => {
    const reading = await ownReading(tx, reader, input.userBookId)
    const [earlier] = await tx.select().from(readingLog).where(eq(readingLog.id, input.id))
    const session = earlier
      ? await replacePages(tx, reading, earlier, input)
      : await logSession(tx, reading, input)

    await awardBadges(tx, reader, {
      today: input.localDate, sessionId: input.id, changed: changedByReading(reading),
    })
    return {
      ...await progressResult(tx, reader, reading.id, input.localDate),
      session: asSession(session),
      newBadges: await badgesOfSession(tx, reader, input.id),
    }
  })
}

async function logSession(tx: Db, reading: Reading, input: SessionInput): Promise<LogEntry> {
  const { id, startedAt, durationS, startPage, endPage, localDate } = input
  const [session] = await tx.insert(readingLog).values({
    id, userId: reading.userId, userBookId: reading.id, timed: true, day: localDate,
    seconds: Math.min(durationS, longestSession), at: new Date(startedAt), ...pagesOf(startPage, endPage),
  }).onConflictDoNothing().returning()
  if (!session) throw new ApiError('not_found')
  await earnStamp(tx, reading.userId, localDate)
  await saveReading(tx, reading, {
    ...takeUp(reading, localDate),
    ...(endPage !== startPage && await pageReached(tx, reading, session)),
    lastReadAt: new Date(Math.max(Number(reading.lastReadAt), Number(stoppedAt(session)))),
  })
  return session
}

async function replacePages(tx: Db, reading: Reading, earlier: LogEntry, input: SessionInput): Promise<LogEntry> {
  if (earlier.userBookId !== reading.id || !earlier.timed) throw new ApiError('not_found')
  const [session] = await tx.update(readingLog).set(pagesOf(input.startPage, input.endPage))
    .where(eq(readingLog.id, earlier.id)).returning()
  // With the page threshold the pages may be what earns the stamp.
  await earnStamp(tx, reading.userId, earlier.day)
  const newPage = input.endPage === earlier.endPage ? {} : await pageReached(tx, reading, found(session))
  await saveReading(tx, reading, newPage)
  return found(session)
}

function pagesOf(startPage: number, endPage: number) {
  return { startPage, endPage, pages: Math.max(0, endPage - startPage) }
}

/** A session may arrive days later; a device's clock may run ahead. */
function stoppedAt({ at, seconds }: LogEntry): Date {
  return new Date(Math.min(at.getTime() + seconds * 1000, now().getTime()))
}

/**
 * The session's last page becomes the book's, unless the book is closed or has moved further on since. A page behind it
 * may have been given during a pause, of which a session tells nothing.
 */
async function pageReached(tx: Db, reading: Reading, session: LogEntry) {
  if (reading.status === 'read' || reading.status === 'dnf') return {}
  const [later] = await tx.select({ id: readingLog.id }).from(readingLog).where(and(
    eq(readingLog.userBookId, reading.id), gte(readingLog.at, stoppedAt(session)), ne(readingLog.id, session.id),
    ne(readingLog.endPage, readingLog.startPage), gt(readingLog.endPage, session.endPage),
  )).limit(1)
  return later ? {} : atPage(reading, session.endPage)
}

/** The day on which it was stopped, be it long ago. Time zones leave a day of play on both sides. */
function checkDay({ startedAt, localDate }: SessionInput) {
  const begun = addDays(startedAt.slice(0, 10), -1)
  if (localDate < begun || localDate > addDays(utcDay(), 1)) throw new ApiError('invalid_body', 'localDate')
}

function asSession({ id, userBookId, at, seconds, startPage, endPage, day }: LogEntry): ReadingSession {
  return { id, userBookId, startedAt: at.toISOString(), durationS: seconds, startPage, endPage, localDate: day }
}
