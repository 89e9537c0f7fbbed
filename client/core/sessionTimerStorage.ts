import type { Id } from '@contract/records'
import { readStoredJson, storedKeys, writeStoredJson } from '@/utils/browser/storage'
import { isImplausiblyLong, isRunning, isStopped, type SessionTimerState } from '@/utils/reading/readingSession'

/** Each book has one running, paused or just stopped session. It is the reader's and stays there, also signed out. */
const keyPrefix = 'ruvo.session.'
export const sessionStateKey = (userBookId: Id) => keyPrefix + userBookId

export function loadSessionState(userBookId: Id, readerId: Id): SessionTimerState | null {
  const state = readStoredJson<SessionTimerState>(sessionStateKey(userBookId))
  return state?.readerId === readerId ? state : null
}

export function saveSessionState(state: SessionTimerState | null, userBookId: Id) {
  writeStoredJson(sessionStateKey(userBookId), state)
}

/** The reader's sessions that run, the one begun or resumed last first. */
export function runningSessions(readerId: Id): SessionTimerState[] {
  return storedKeys(keyPrefix)
    .flatMap(key => readStoredJson<SessionTimerState>(key) ?? [])
    .filter(state => state.readerId === readerId && isRunning(state))
    .sort((a, b) => (b.runningSince ?? 0) - (a.runningSince ?? 0))
}

/** The reader's stopped sessions that aren't saved until the reader confirms their minutes, the latest first. */
export function unconfirmedSessions(readerId: Id): SessionTimerState[] {
  return storedKeys(keyPrefix)
    .flatMap(key => readStoredJson<SessionTimerState>(key) ?? [])
    .filter(isStopped)
    .filter(session => session.readerId === readerId && isImplausiblyLong(session))
    .sort((a, b) => b.stoppedAt - a.stoppedAt)
}
