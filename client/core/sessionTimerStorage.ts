import type { Id } from '@contract/records'
import { readStoredJson, storedKeys, writeStoredJson } from '@/utils/browser/storage'
import { isImplausiblyLong, isRunning, isStopped, type SessionTimerState } from '@/utils/reading/readingSession'

/** Each book has at most one running, paused or stopped session. It stays on the device after the reader signs out. */
const keyPrefix = 'ruvo.session.'
export const sessionStateKey = (userBookId: Id) => keyPrefix + userBookId

export function loadSessionState(userBookId: Id, readerId: Id): SessionTimerState | null {
  const state = readStoredJson<SessionTimerState>(sessionStateKey(userBookId))
  return state?.readerId === readerId ? state : null
}

export function saveSessionState(state: SessionTimerState | null, userBookId: Id) {
  writeStoredJson(sessionStateKey(userBookId), state)
}

/** Returns the reader's running sessions. The one that was started or resumed last comes first. */
export function runningSessions(readerId: Id): SessionTimerState[] {
  return storedKeys(keyPrefix)
    .flatMap(key => readStoredJson<SessionTimerState>(key) ?? [])
    .filter(state => state.readerId === readerId && isRunning(state))
    .sort((a, b) => (b.runningSince ?? 0) - (a.runningSince ?? 0))
}

/** Returns stopped sessions that are too long to be saved before the reader confirms their minutes, latest first. */
export function unconfirmedSessions(readerId: Id): SessionTimerState[] {
  return storedKeys(keyPrefix)
    .flatMap(key => readStoredJson<SessionTimerState>(key) ?? [])
    .filter(isStopped)
    .filter(session => session.readerId === readerId && isImplausiblyLong(session))
    .sort((a, b) => b.stoppedAt - a.stoppedAt)
}
