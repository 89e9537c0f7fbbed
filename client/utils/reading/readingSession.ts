import type { Id, Instant } from '@contract/records'
import { splitSessionByDay, type SessionTimes } from '@contract/sessionDays'
import { dayKey } from '../dates/days'
import { randomUuid } from '../randomUuid'
import { limitTimeByDay, sessionDays, timeByDay, type TimeByDay } from './sessionDays'

/** A session as the device keeps it, so that it outlives a closed app. */
export interface SessionTimerState {
  /** Who reads: on a shared device the app of another reader leaves the session alone. */
  readerId: Id
  userBookId: Id
  startedAt: Instant
  /** The running stretches that have ended. */
  accumulatedMs: number
  /** On which days that was. */
  byDay?: TimeByDay
  /** Since when it runs, in epoch milliseconds; null while paused or stopped. */
  runningSince: number | null
  /** While it is paused. Whoever stops it in the morning has read in the evening. */
  pausedAt?: number
  startPage: number
  /** When the reading ended. */
  stoppedAt: number | null
  /** Given at the stop. Each save of the session carries it, so that the server counts it once. */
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

/** For a device whose clock was put back: the same session with the time it had, as if begun by the new clock. */
export function withElapsed(state: SessionTimerState, elapsedMs: number, now = Date.now()): SessionTimerState {
  if (state.runningSince === null) return state
  const runningSince = now - Math.round(elapsedMs - state.accumulatedMs)
  const startedAt = new Date(Date.parse(state.startedAt) + runningSince - state.runningSince).toISOString()
  return { ...state, runningSince, startedAt }
}

/** One that is over before a second has passed was begun by mistake. */
export const isLongEnoughToSave = (state: SessionTimerState) => sessionElapsedMs(state) >= 1000

const maxPlausibleMs = 3 * 3_600_000

/** A clock that ran so long was most likely forgotten: only its reader knows for how many minutes they read. */
export const isImplausiblyLong = (session: StoppedSession) => sessionElapsedMs(session) > maxPlausibleMs

/** Whether the timer was most likely left running overnight, rather than paused between several evenings. */
export function ranOvernight(session: StoppedSession): boolean {
  const dayCount = sessionDays(session).length
  return dayCount > 1 && sessionElapsedMs(session) / dayCount > maxPlausibleMs
}

/** The same session, as long as its reader says. It ended when the clock was forgotten, often the evening before. */
export function withMinutesRead(session: StoppedSession, minutes: number): StoppedSession {
  const accumulatedMs = minutes * 60_000
  const forgottenMs = Math.max(0, sessionElapsedMs(session) - accumulatedMs)
  const byDay = limitTimeByDay(sessionDays(session), accumulatedMs)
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

/** How long a session was, and on which days: it belongs to those on which it was read, however late it is sent. */
function sessionTimes(state: StoppedSession): SessionTimes {
  const earlierDays = sessionDays(state).map(({ day, ms }) => ({ localDate: day, durationS: Math.round(ms / 1000) }))
  const lastDay = earlierDays.pop()
  return {
    durationS: Math.round(sessionElapsedMs(state) / 1000),
    localDate: lastDay?.localDate ?? dayKey(new Date(state.stoppedAt)),
    ...(earlierDays.length && { earlier: earlierDays.length === 1 ? earlierDays[0] : earlierDays }),
  }
}

/** What was read on each day of a stopped session, the latest first. */
export const daysRead = (state: StoppedSession) => splitSessionByDay(sessionTimes(state))

/** What the server keeps of a session. A percentage tells how far it came in a book without pages. */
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

/** 12:34, and from an hour on 1:02:03. */
export function formatDuration(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  const minutesAndSeconds = [Math.floor(seconds / 60) % 60, seconds % 60]
    .map(part => String(part).padStart(2, '0')).join(':')
  return seconds < 3600 ? minutesAndSeconds : `${Math.floor(seconds / 3600)}:${minutesAndSeconds}`
}

/** How much of the daily goal is reached during a session. */
export function sessionGoalFraction(elapsedMs: number, minutesToday: number, goalMinutes: number): number {
  return goalMinutes <= 0 ? 1 : Math.min(1, (minutesToday * 60_000 + elapsedMs) / (goalMinutes * 60_000))
}
