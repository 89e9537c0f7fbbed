import type { Id } from '@contract/records'
import type { SessionTimerState } from '@/utils/readingSession'
import { readStored, writeStored } from '@/utils/storage'

/** Each book has one running, paused or just stopped session. It is the reader's and stays there, also signed out. */
export const sessionKeyPrefix = 'ruvo.session.'

export function loadSessionState(userBookId: Id, readerId: Id): SessionTimerState | null {
  const state = readStored<SessionTimerState>(sessionKeyPrefix + userBookId)
  return state?.readerId === readerId ? state : null
}

export function saveSessionState(state: SessionTimerState | null, userBookId: Id) {
  writeStored(sessionKeyPrefix + userBookId, state)
}
