import { eq } from 'drizzle-orm'
import type { ReadingSession, SessionResult } from '@contract/records'
import type { SessionInput } from '@contract/requests/library'
import { awardBadges, badgesOfSession } from '../badges/award'
import { dayLength } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, found } from '../http/errors'
import { earnStamps } from '../streak'
import type { Change, Place, Reading } from './moves'
import { moveToLastPlace, percentIn, timeOfPlace } from './places'
import { changedByReading, dayOfReading, progressResult, takeUp } from './progress'
import { libraryWrite, ownReading, saveReading } from './readings'

const longestSession = dayLength / 1000

type LogEntry = typeof readingLog.$inferSelect

/**
 * Keeps one session per id. The first save settles its time and its day. A later one, after a lost answer or with the
 * page that the reader has given since, replaces only how far it came.
 */
export function saveSession(db: Db, reader: Reader, input: SessionInput): Promise<SessionResult> {
  const today = dayOfReading(reader, input.localDate)
  return libraryWrite(db, reader.id, async tx => {
    const reading = await ownReading(tx, reader.id, input.userBookId)
    const [earlier] = await tx.select().from(readingLog).where(eq(readingLog.id, input.id))
    const session = earlier
      ? await savePlace(tx, reading, earlier, input)
      : await logSession(tx, reading, { ...input, localDate: today })

    await awardBadges(tx, reader.id, {
      today, sessionId: input.id, userBookId: reading.id, changed: changedByReading(reading),
    })
    return {
      ...await progressResult(tx, reader.id, reading.id, today),
      session: asSession(session),
      newBadges: await badgesOfSession(tx, reader.id, input.id),
    }
  })
}

async function logSession(tx: Db, reading: Reading, input: SessionInput): Promise<LogEntry> {
  const { id, startedAt, startPage, endPage, localDate, save } = input
  const seconds = Math.min(input.durationS, longestSession)
  const percent = percentIn(reading, endPage, input.percent)
  const [session] = await tx.insert(readingLog).values({
    id, userId: reading.userId, userBookId: reading.id, timed: true, day: localDate, seconds, at: new Date(startedAt),
    startPage, savedPage: endPage, savedPercent: percent, savedAs: save,
  }).onConflictDoNothing().returning()
  if (!session) throw new ApiError('not_found')
  await saveReading(tx, reading, {
    ...takeUp(reading, localDate),
    ...await place(tx, reading, session, { page: endPage === startPage ? null : endPage, percent }),
    lastReadAt: new Date(Math.max(Number(reading.lastReadAt), Number(endOf(session)))),
  })
  await earnStamps(tx, reading.userId, localDate)
  return session
}

async function savePlace(tx: Db, reading: Reading, earlier: LogEntry, input: SessionInput): Promise<LogEntry> {
  if (earlier.userBookId !== reading.id || !earlier.timed) throw new ApiError('not_found')
  const { startPage, endPage, save = null } = input
  // A newer one has overtaken it, be it from another window.
  if (save !== null && save < (earlier.savedAs ?? 0)) return earlier
  const said = percentIn(reading, endPage, input.percent)
  const page = endPage === earlier.savedPage ? null : endPage
  const percent = said === earlier.savedPercent ? null : said

  const [session] = await tx.update(readingLog).set({
    ...(page !== null && { startPage, savedPage: page }),
    ...(percent !== null && { savedPercent: percent }),
    savedAs: save ?? earlier.savedAs,
  }).where(eq(readingLog.id, earlier.id)).returning()
  if (page === null && percent === null) return found(session)

  await saveReading(tx, reading, await place(tx, reading, found(session), { page, percent }))
  await earnStamps(tx, reading.userId, earlier.day)
  return found(session)
}

/** A device's clock may run ahead: no session ended after it had been sent. */
function endOf({ at, seconds, createdAt }: LogEntry): Date {
  return new Date(Math.min(at.getTime() + seconds * 1000, createdAt.getTime()))
}

/** A book that was given up stays where it was. */
async function place(tx: Db, reading: Reading, session: LogEntry, place: Place): Promise<Change> {
  if ((place.page ?? place.percent ?? null) === null) return {}
  const placedAt = await timeOfPlace(tx, reading, session.id, place, endOf(session))
  await tx.update(readingLog).set({ placedAt }).where(eq(readingLog.id, session.id))
  return reading.status === 'dnf' ? {} : moveToLastPlace(tx, reading)
}

function asSession({ id, userBookId, at, seconds, startPage, savedPage, day }: LogEntry): ReadingSession {
  return {
    id, userBookId, startedAt: at.toISOString(), durationS: seconds, startPage, endPage: savedPage ?? startPage,
    localDate: day,
  }
}
