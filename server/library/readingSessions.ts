import { eq, sql } from 'drizzle-orm'
import type { Id, ReadingSession, SessionResult } from '@contract/records'
import type { SessionInput } from '@contract/requests/library'
import { seasonOf } from '@contract/seasons'
import { splitSessionByDay } from '@contract/sessionDays'
import { awardBadges, loadBadgesOfSession } from '../badges/award'
import { dayMs, hourIn } from '../clock'
import type { Db } from '../db'
import { readingLog, users } from '../db/schema'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { awardStamps } from '../streak'
import { latestPositionChange, percentWithoutPage, choosePositionTime } from './positions'
import {
  changeKindsFor, dayOfReading, endOfReading, laterDate, loadProgressResult, saveReadingKeepingPauseTime,
  statusChangeOnProgress,
} from './progress'
import type { ReadingPosition, Reading } from './readingChanges'
import { libraryTransaction, requireOwnReading } from './readings'

const maxSessionSeconds = dayMs / 1000

type LogEntry = typeof readingLog.$inferSelect
type SessionDays = ReturnType<typeof splitSessionByDay>

/**
 * Saves a session. The first save sets its duration and days. Another save with the same id is a retry, or adds the
 * page that the reader has entered since, so it updates only the position.
 */
export function saveSession(db: Db, reader: Reader, input: SessionInput): Promise<SessionResult> {
  const daysLatestFirst = splitSessionByDay({
    localDate: dayOfReading(reader, input.localDate),
    durationS: Math.min(input.durationS, maxSessionSeconds),
    earlier: input.earlier,
  })
  const [lastDay] = daysLatestFirst
  return libraryTransaction(db, reader.id, async tx => {
    const reading = await requireOwnReading(tx, reader.id, input.userBookId)
    const [savedSession] = await tx.select().from(readingLog).where(eq(readingLog.id, input.id))
    const session = savedSession
      ? await updateSavedSession(tx, reading, savedSession, input)
      : await saveNewSession(tx, reader, reading, input, daysLatestFirst)
    await awardSessionBadges(tx, reading, input.id, daysLatestFirst)
    return {
      ...await loadProgressResult(tx, reader.id, reading.id, lastDay.localDate),
      session: buildSession(session),
      newBadges: await loadBadgesOfSession(tx, reader.id, input.id),
    }
  })
}

/** A session over midnight can span two seasons. Badges are checked once for each, on the latest of its days. */
async function awardSessionBadges(tx: Db, reading: Reading, sessionId: Id, daysLatestFirst: SessionDays) {
  const daysEarliestFirst = daysLatestFirst.map(({ localDate }) => localDate).toReversed()
  const lastDayBySeason = new Map(daysEarliestFirst.map(day => [seasonOf(day).start, day]))
  for (const lastDay of lastDayBySeason.values()) {
    const changed = changeKindsFor(reading)
    await awardBadges(tx, reading.userId, { today: lastDay, sessionId, userBookId: reading.id, changed })
  }
}

async function saveNewSession(
  tx: Db, reader: Reader, reading: Reading, input: SessionInput, daysLatestFirst: SessionDays,
): Promise<LogEntry> {
  const { startPage, endPage } = input
  const endPercent = percentWithoutPage(reading, endPage, input.percent)
  const session = await insertSession(tx, reader, reading, { ...input, percent: endPercent }, daysLatestFirst)
  const newPosition = { page: endPage === startPage ? null : endPage, percent: endPercent }
  const hasNewPosition = newPosition.page !== null || newPosition.percent !== null
  const positionColumns = hasNewPosition ? await saveSessionPosition(tx, reading, session, newPosition) : {}
  const sessionEnd = await estimateSessionEnd(tx, session)
  const lastReadAt = laterDate(reading.lastReadAt, sessionEnd)
  const firstDay = requireFound(daysLatestFirst.at(-1)).localDate
  const statusColumns = statusChangeOnProgress(reading, endOfReading(sessionEnd, input.ageMs), firstDay)
  await saveReadingKeepingPauseTime(tx, reading, { ...statusColumns, ...positionColumns, lastReadAt })
  await awardStamps(tx, reading.userId, firstDay)
  return session
}

/** Adds a log entry for each day. The entry of the last day is the session itself, with its final position. */
async function insertSession(
  tx: Db, reader: Reader, reading: Reading, input: SessionInput, [lastDay, ...earlierDays]: SessionDays,
): Promise<LogEntry> {
  const { id, startPage, endPage, percent, save: saveNumber } = input
  const startedAt = new Date(input.startedAt)
  const commonColumns = { userId: reading.userId, userBookId: reading.id, at: startedAt, startPage }
  const earlierSeconds = earlierDays.reduce((sum, { durationS }) => sum + durationS, 0)
  const [session] = await tx.insert(readingLog).values({
    ...commonColumns, id, timed: true, day: lastDay.localDate, seconds: lastDay.durationS, earlierSeconds,
    hour: hourIn(reader.timeZone, startedAt), savedPage: endPage, savedPercent: percent, savedAs: saveNumber,
  }).onConflictDoNothing().returning()
  const isIdTaken = !session
  if (isIdTaken) throw new ApiError('not_found')
  if (earlierDays.length) {
    await tx.insert(readingLog).values(earlierDays.map(({ localDate, durationS }) =>
      ({ ...commonColumns, partOf: id, timed: false, day: localDate, seconds: durationS })))
  }
  return session
}

async function updateSavedSession(tx: Db, reading: Reading, savedSession: LogEntry, input: SessionInput) {
  if (savedSession.userBookId !== reading.id || !savedSession.timed) throw new ApiError('not_found')
  const { startPage, endPage, save: saveNumber = null } = input
  const { savedAs: latestSaveNumber } = savedSession
  const isOutdatedSave = saveNumber !== null && saveNumber < (latestSaveNumber ?? 0)
  if (isOutdatedSave) return savedSession
  const endPercent = percentWithoutPage(reading, endPage, input.percent)
  const hasNewPage = endPage !== savedSession.savedPage
  const hasNewPercent = endPercent !== null && endPercent !== savedSession.savedPercent
  // The reader may have entered a percentage while the page count was unknown, and now corrects it with a page.
  const replacesPercent = hasNewPage && endPage > 0

  const [updatedSession] = await tx.update(readingLog).set({
    ...(hasNewPage && { startPage, savedPage: endPage }),
    ...((hasNewPercent || replacesPercent) && { savedPercent: endPercent }),
    savedAs: saveNumber ?? latestSaveNumber,
  }).where(eq(readingLog.id, savedSession.id)).returning()
  const session = requireFound(updatedSession)
  if (!hasNewPage && !hasNewPercent) return session
  const newPosition = { page: hasNewPage ? endPage : null, percent: hasNewPercent ? endPercent : null }
  const isAddedToSession = true
  const positionColumns = await saveSessionPosition(tx, reading, session, newPosition, isAddedToSession)
  await saveReadingKeepingPauseTime(tx, reading, positionColumns)
  await awardStamps(tx, reading.userId, savedSession.day)
  return session
}

/**
 * Returns when the session ended. After a pause overnight, that is at least the midnight before its last day, in the
 * reader's time zone. Since a device's clock may run ahead, it is never later than the first save.
 */
async function estimateSessionEnd(tx: Db, { id }: LogEntry): Promise<Date> {
  const endWithoutPauses = sql`reading_log.at + make_interval(secs => reading_log.seconds + reading_log.earlier_seconds)`
  const midnightBeforeLastDay = sql`
    case when reading_log.earlier_seconds > 0 then reading_log.day::timestamp at time zone users.time_zone end`
  const earliestPossibleEnd = sql`greatest(${endWithoutPauses}, ${midnightBeforeLastDay})`
  const firstSavedAt = sql`reading_log.created_at`
  const [session] = await tx.select({
    end: sql`least(${firstSavedAt}, ${earliestPossibleEnd})`.mapWith(readingLog.at),
  }).from(readingLog).innerJoin(users, eq(users.id, readingLog.userId)).where(eq(readingLog.id, id))
  return requireFound(session).end
}

/** Stores from which time on the session determines the book's position. Returns the columns that move the book. */
async function saveSessionPosition(
  tx: Db, reading: Reading, session: LogEntry, position: ReadingPosition, isAddedToSession = false,
) {
  const sessionEnd = await estimateSessionEnd(tx, session)
  const entry = { id: session.id, position, reportedAt: sessionEnd, isAddedToSession }
  const placedAt = await choosePositionTime(tx, reading, entry)
  await tx.update(readingLog).set({ placedAt }).where(eq(readingLog.id, session.id))
  const { status, gaveUpAt } = reading
  // A book that was added as DNF has no `gaveUpAt`, since the reader gave it up before any session.
  const wasGivenUpBeforeSessionEnd = status === 'dnf' && (gaveUpAt === null || gaveUpAt <= sessionEnd)
  return wasGivenUpBeforeSessionEnd ? {} : latestPositionChange(tx, reading)
}

function buildSession(session: LogEntry): ReadingSession {
  const { id, userBookId, at, startPage, savedPage, day, seconds, earlierSeconds } = session
  return {
    id, userBookId, startedAt: at.toISOString(), durationS: seconds + earlierSeconds, startPage,
    endPage: savedPage ?? startPage, localDate: day,
  }
}
