import { eq, sql } from 'drizzle-orm'
import type { ReadingSession, SessionResult } from '@contract/records'
import type { SessionInput } from '@contract/requests/library'
import { seasonOf } from '@contract/seasons'
import { splitSessionByDay } from '@contract/sessionDays'
import { awardBadges, badgesOfSession } from '../badges/award'
import { dayLength, hourIn } from '../clock'
import type { Db } from '../db'
import { readingLog, users } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { awardStamps } from '../streak'
import { latestPositionChange, percentWithoutPage, timeOfPosition } from './positions'
import { changeKindsFor, dayOfReading, progressResult, statusChangeOnProgress } from './progress'
import type { ReadingChange, ReadingPosition, Reading } from './readingChanges'
import { libraryTransaction, requireOwnReading, saveReading } from './readings'

const maxSessionSeconds = dayLength / 1000

type LogEntry = typeof readingLog.$inferSelect
type SessionDays = ReturnType<typeof splitSessionByDay>

/**
 * Saves a session. The first save sets its duration and days. Another save with the same id is a retry, or adds the
 * page that the reader has entered since, so it updates only the position.
 */
export function saveSession(db: Db, reader: Reader, input: SessionInput): Promise<SessionResult> {
  const days = splitSessionByDay({
    localDate: dayOfReading(reader, input.localDate),
    durationS: Math.min(input.durationS, maxSessionSeconds),
    earlier: input.earlier,
  })
  return libraryTransaction(db, reader.id, async tx => {
    const reading = await requireOwnReading(tx, reader.id, input.userBookId)
    const [savedSession] = await tx.select().from(readingLog).where(eq(readingLog.id, input.id))
    const session = savedSession
      ? await updateSessionPosition(tx, reading, savedSession, input)
      : await logSession(tx, reader, reading, input, days)

    // A session over midnight can span two seasons. Badges are checked once for each, on the latest of its days.
    const latestDayBySeason = new Map(days.toReversed().map(({ localDate }) => [seasonOf(localDate).start, localDate]))
    for (const today of latestDayBySeason.values()) {
      await awardBadges(tx, reader.id, {
        today, sessionId: input.id, userBookId: reading.id, changed: changeKindsFor(reading),
      })
    }
    return {
      ...await progressResult(tx, reader.id, reading.id, days[0].localDate),
      session: buildSession(session),
      newBadges: await badgesOfSession(tx, reader.id, input.id),
    }
  })
}

/** Adds a log entry for each day. The entry of the last day is the session itself, with its final position. */
async function logSession(
  tx: Db, reader: Reader, reading: Reading, input: SessionInput, [lastDay, ...earlierDays]: SessionDays,
): Promise<LogEntry> {
  const { id, startPage, endPage, save } = input
  const at = new Date(input.startedAt)
  const percent = percentWithoutPage(reading, endPage, input.percent)
  const entry = { userId: reading.userId, userBookId: reading.id, at, startPage }
  const [session] = await tx.insert(readingLog).values({
    ...entry, id, timed: true, day: lastDay.localDate, seconds: lastDay.durationS, hour: hourIn(reader.timeZone, at),
    earlierSeconds: earlierDays.reduce((sum, { durationS }) => sum + durationS, 0),
    savedPage: endPage, savedPercent: percent, savedAs: save,
  }).onConflictDoNothing().returning()
  if (!session) throw new ApiError('not_found')
  if (earlierDays.length) {
    await tx.insert(readingLog).values(earlierDays.map(({ localDate, durationS }) =>
      ({ ...entry, partOf: id, timed: false, day: localDate, seconds: durationS })))
  }

  const firstDay = (earlierDays.at(-1) ?? lastDay).localDate
  await saveReading(tx, reading, {
    ...statusChangeOnProgress(reading, firstDay),
    ...await setSessionPosition(tx, reading, session, { page: endPage === startPage ? null : endPage, percent }),
    lastReadAt: new Date(Math.max(Number(reading.lastReadAt), Number(await sessionEnd(tx, session)))),
  })
  await awardStamps(tx, reading.userId, firstDay)
  return session
}

async function updateSessionPosition(
  tx: Db, reading: Reading, savedSession: LogEntry, input: SessionInput,
): Promise<LogEntry> {
  if (savedSession.userBookId !== reading.id || !savedSession.timed) throw new ApiError('not_found')
  const { startPage, endPage, save = null } = input
  // A newer save, perhaps from another window, has arrived first.
  if (save !== null && save < (savedSession.savedAs ?? 0)) return savedSession
  const endPercent = percentWithoutPage(reading, endPage, input.percent)
  const newPage = endPage === savedSession.savedPage ? null : endPage
  const newPercent = endPercent === savedSession.savedPercent ? null : endPercent

  const [session] = await tx.update(readingLog).set({
    ...(newPage !== null && { startPage, savedPage: newPage }),
    ...(newPercent !== null && { savedPercent: newPercent }),
    savedAs: save ?? savedSession.savedAs,
  }).where(eq(readingLog.id, savedSession.id)).returning()
  if (newPage === null && newPercent === null) return requireFound(session)

  const newPosition = { page: newPage, percent: newPercent }
  await saveReading(tx, reading, await setSessionPosition(tx, reading, requireFound(session), newPosition))
  await awardStamps(tx, reading.userId, savedSession.day)
  return requireFound(session)
}

/**
 * Returns when the session ended. After a pause overnight, that is at least the midnight before its last day, in the
 * reader's time zone. Since a device's clock may run ahead, it is never later than the first save.
 */
async function sessionEnd(tx: Db, { id }: LogEntry): Promise<Date> {
  const [session] = await tx.select({
    end: sql`least(reading_log.created_at, greatest(at + make_interval(secs => seconds + earlier_seconds),
      case when earlier_seconds > 0 then day::timestamp at time zone users.time_zone end))`.mapWith(readingLog.at),
  }).from(readingLog).innerJoin(users, eq(users.id, readingLog.userId)).where(eq(readingLog.id, id))
  return requireFound(session).end
}

const totalSeconds = ({ seconds, earlierSeconds }: LogEntry) => seconds + earlierSeconds

/** Stores since when the session sets the book's position, and returns the change of the book. DNF books don't move. */
async function setSessionPosition(
  tx: Db, reading: Reading, session: LogEntry, position: ReadingPosition,
): Promise<ReadingChange> {
  const hasPosition = (position.page ?? position.percent ?? null) !== null
  if (!hasPosition) return {}
  const placedAt = await timeOfPosition(tx, reading, session.id, position, await sessionEnd(tx, session))
  await tx.update(readingLog).set({ placedAt }).where(eq(readingLog.id, session.id))
  return reading.status === 'dnf' ? {} : latestPositionChange(tx, reading)
}

function buildSession(session: LogEntry): ReadingSession {
  const { id, userBookId, at, startPage, savedPage, day } = session
  return {
    id, userBookId, startedAt: at.toISOString(), durationS: totalSeconds(session), startPage,
    endPage: savedPage ?? startPage, localDate: day,
  }
}
