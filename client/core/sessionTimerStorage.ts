import type { Id } from '@contract/records'
import { readStored, readText, storedKeys, writeStored } from '@/utils/browser/storage'
import { isStopped, type SessionTimerState } from '@/utils/reading/readingSession'

/** Each book has one running, paused or just stopped session. It is the reader's and stays there, also signed out. */
const keyPrefix = 'ruvo.session.'
export const sessionStateKey = (userBookId: Id) => keyPrefix + userBookId

export function loadSessionState(userBookId: Id, readerId: Id): SessionTimerState | null {
  const state = readStored<SessionTimerState>(sessionStateKey(userBookId))
  return state?.readerId === readerId ? state : null
}

export function saveSessionState(state: SessionTimerState | null, userBookId: Id) {
  writeStored(sessionStateKey(userBookId), state)
}

/** The reader's session that runs; of several, the one begun or resumed last. */
export function findRunningSession(readerId: Id): SessionTimerState | null {
  let latest: SessionTimerState | null = null
  try {
    for (const key of storedKeys(keyPrefix)) {
      const state = JSON.parse(readText(key) ?? 'null') as SessionTimerState | null
      if (state?.readerId !== readerId || isStopped(state)) continue
      if ((state.runningSince ?? 0) > (latest?.runningSince ?? 0)) latest = state
    }
  } catch {
    // The search ends at an entry that can't be read. What was found before it counts.
  }
  return latest
}
