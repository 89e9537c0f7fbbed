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
 * Keeps one session per id. The first save settles its time and its days. A later one, after a lost answer or with the
 * page that the reader has given since, replaces only how far it came.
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

    // The evening before may have been the last of a season: each is looked at once, on the latest of its days.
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

/** Each day gets an entry of its own. The last one is the session itself, with the place where it ended. */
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
  // A newer one has overtaken it, be it from another window.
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
 * One that was paused overnight ended no earlier than its last day began where its reader lives. A device's clock may
 * run ahead: no session ended after it had been sent.
 */
async function sessionEnd(tx: Db, { id }: LogEntry): Promise<Date> {
  const [session] = await tx.select({
    end: sql`least(reading_log.created_at, greatest(at + make_interval(secs => seconds + earlier_seconds),
      case when earlier_seconds > 0 then day::timestamp at time zone users.time_zone end))`.mapWith(readingLog.at),
  }).from(readingLog).innerJoin(users, eq(users.id, readingLog.userId)).where(eq(readingLog.id, id))
  return requireFound(session).end
}

const totalSeconds = ({ seconds, earlierSeconds }: LogEntry) => seconds + earlierSeconds

/** A book that was given up stays where it was. */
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
