import type { Id, Instant } from '@contract/records'
import { splitSessionByDay, type SessionTimes } from '@contract/sessionDays'
import { dayKey } from '../dates/days'
import { randomUuid } from '../randomUuid'
import { distributeTime, sessionDays, timeByDay, type TimeByDay } from './sessionDays'

/** A session as it is stored on the device, so that the timer continues while the app is closed. */
export interface SessionTimerState {
  /** The only reader who sees the session on a shared device. */
  readerId: Id
  userBookId: Id
  startedAt: Instant
  /** Total running time up to the last pause. */
  accumulatedMs: number
  /** The same time, by day. */
  byDay?: TimeByDay
  /** When the timer was last started, in epoch milliseconds. Null while the session is paused or stopped. */
  runningSince: number | null
  /** Set while the session is paused. If the reader stops it only the next morning, it ended at this time. */
  pausedAt?: number
  startPage: number
  /** When the reading ended, in epoch milliseconds. */
  stoppedAt: number | null
  /** Assigned when the session is stopped. The server counts all saves with the same id once. */
  sessionId?: Id
}

export interface StoppedSession extends SessionTimerState {
  runningSince: null
  stoppedAt: number
  sessionId: Id
}

export function newSessionState(
  { readerId, userBookId, startPage }: Pick<SessionTimerState, 'readerId' | 'userBookId' | 'startPage'>,
  now = Date.now(),
): SessionTimerState {
  const startedAt = new Date(now).toISOString()
  return { readerId, userBookId, startedAt, accumulatedMs: 0, runningSince: now, startPage, stoppedAt: null }
}

export const isStopped = (state: SessionTimerState): state is StoppedSession => state.stoppedAt !== null
export const isRunning = (state: SessionTimerState) => state.runningSince !== null

export function sessionElapsedMs({ accumulatedMs, runningSince }: SessionTimerState, now = Date.now()): number {
  return accumulatedMs + (runningSince === null ? 0 : Math.max(0, now - runningSince))
}

/** Moves the start of a running session to match its elapsed time, after the device's clock was set back. */
export function adjustStartTime(state: SessionTimerState, elapsedMs: number, now = Date.now()): SessionTimerState {
  if (state.runningSince === null) return state
  const runningSince = now - Math.round(elapsedMs - state.accumulatedMs)
  const startedAt = new Date(Date.parse(state.startedAt) + runningSince - state.runningSince).toISOString()
  return { ...state, runningSince, startedAt }
}

/** Sessions of less than a second were started by mistake. */
export const isLongEnoughToSave = (state: SessionTimerState) => sessionElapsedMs(state) >= 1000

const maxPlausibleMs = 3 * 3_600_000

/** Whether the timer was probably forgotten, so that the reader must confirm the minutes. */
export const isImplausiblyLong = (session: StoppedSession) => sessionElapsedMs(session) > maxPlausibleMs

/** Whether the timer was probably left running overnight, rather than paused between several evenings. */
export function ranOvernight(session: StoppedSession): boolean {
  const dayCount = sessionDays(session).length
  return dayCount > 1 && sessionElapsedMs(session) / dayCount > maxPlausibleMs
}

/** Sets the confirmed minutes of a session, and moves its end to the time when the reader stopped reading. */
export function withMinutesRead(session: StoppedSession, minutes: number): StoppedSession {
  const accumulatedMs = minutes * 60_000
  const forgottenMs = Math.max(0, sessionElapsedMs(session) - accumulatedMs)
  const byDay = distributeTime(accumulatedMs, sessionDays(session))
  return { ...session, accumulatedMs, byDay, stoppedAt: session.stoppedAt - forgottenMs }
}

export function pauseSession(state: SessionTimerState, now = Date.now()): SessionTimerState {
  if (!isRunning(state)) return state
  const [accumulatedMs, byDay] = [sessionElapsedMs(state, now), timeByDay(state, now)]
  return { ...state, accumulatedMs, byDay, runningSince: null, pausedAt: now }
}

export function resumeSession(state: SessionTimerState, now = Date.now()): SessionTimerState {
  return isRunning(state) || isStopped(state) ? state : { ...state, runningSince: now, pausedAt: undefined }
}

export function stopSession(state: SessionTimerState | StoppedSession, now = Date.now()): StoppedSession {
  if (isStopped(state)) return state
  const paused = pauseSession(state, now)
  return { ...paused, runningSince: null, stoppedAt: paused.pausedAt ?? now, sessionId: randomUuid() }
}

/** Returns the length of a session and the days of reading. These don't depend on when the session is saved. */
function sessionTimes(state: StoppedSession): SessionTimes {
  const days = sessionDays(state).map(({ day, ms }) => ({ localDate: day, durationS: Math.round(ms / 1000) }))
  const times = {
    durationS: Math.round(sessionElapsedMs(state) / 1000),
    localDate: days.at(-1)?.localDate ?? dayKey(new Date(state.stoppedAt)),
  }
  const earlierDays = days.slice(0, -1)
  if (!earlierDays.length) return times
  const singleDayOrList = earlierDays.length === 1 ? earlierDays[0] : earlierDays
  return { ...times, earlier: singleDayOrList }
}

/** Returns the reading time on each day of a stopped session, the latest first. */
export const daysRead = (state: StoppedSession) => splitSessionByDay(sessionTimes(state))

/** Builds the request for saving a session. `percent` is the position in a book whose page total is unknown. */
export function sessionRecord(state: StoppedSession, endPage: number, percent?: number) {
  const { durationS, ...dates } = sessionTimes(state)
  return {
    id: state.sessionId,
    userBookId: state.userBookId,
    startedAt: state.startedAt,
    durationS,
    startPage: state.startPage,
    endPage,
    ...(percent !== undefined && { percent }),
    ...dates,
  }
}

/** Formats a duration as 12:34, and from an hour on as 1:02:03. */
export function formatDuration(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  const minutesAndSeconds = [Math.floor(seconds / 60) % 60, seconds % 60]
    .map(part => String(part).padStart(2, '0')).join(':')
  return seconds < 3600 ? minutesAndSeconds : `${Math.floor(seconds / 3600)}:${minutesAndSeconds}`
}

/** Returns the part of the daily goal that is reached with the current session, from 0 to 1. */
export function sessionGoalFraction(elapsedMs: number, minutesToday: number, goalMinutes: number): number {
  return goalMinutes <= 0 ? 1 : Math.min(1, (minutesToday * 60_000 + elapsedMs) / (goalMinutes * 60_000))
}
