import { promiseTimeout } from '@vueuse/core'
import type { Id, ReadingSession, SessionResult } from '@contract/records'
import { readStored, storedKeys, writeStored } from '@/utils/browser/storage'
import { ApiError, apiRequest } from './api'
import { oneByOne } from './oneByOne'

// A stopped session stays on the device until the server has confirmed it, apart from the timer's own state:
// so the next session of the same book can begin before this one has arrived.

interface UnsentSession {
  /** Only the app of this reader sends it. */
  readerId: Id
  session: ReadingSession
}

const keyPrefix = 'ruvo.unsent.'

/** How long the reader waits for an answer, in milliseconds. One that comes later still counts. */
const patience = 10_000

/**
 * Makes the function that saves sessions and their new end pages, in the order in which they were given. `take` gets
 * every answer, also one for which the reader no longer waits.
 */
export function sessionSender(take: (result: SessionResult) => void) {
  const inOrder = oneByOne()

  // The server counts each id once, so a session can always be sent again.
  return async function sendSession(readerId: Id, session: ReadingSession): Promise<SessionResult> {
    const key = keyPrefix + session.id
    writeStored(key, { readerId, session } satisfies UnsentSession)
    const forget = () => {
      // The reader may have given another end page since.
      if (readStored<UnsentSession>(key)?.session.endPage === session.endPage) writeStored(key, null)
    }

    const saved = inOrder(() => apiRequest<SessionResult>('/sessions', { method: 'POST', body: session }))
    saved.then(result => {
      forget()
      take(result)
    }, error => { if (isBookGone(error)) forget() })
    const tooLate = promiseTimeout(patience, true).catch(() => { throw new ApiError(0, 'offline') })
    return Promise.race([saved, tooLate as Promise<never>])
  }
}

/** What the server may not know yet of a reader's sessions, oldest first. */
export function unsentSessions(readerId: Id): ReadingSession[] {
  return storedKeys(keyPrefix)
    .map(key => readStored<UnsentSession>(key))
    .flatMap(unsent => unsent?.readerId === readerId ? unsent.session : [])
    .sort((a, b) => a.startedAt < b.startedAt ? -1 : 1)
}

/** The one answer after which a session is given up. */
export const isBookGone = (error: unknown) => error instanceof ApiError && error.code === 'not_found'
