import { promiseTimeout } from '@vueuse/core'
import type { Calls } from '@contract/calls'
import type { Id, SessionResult } from '@contract/records'
import { readStored, storedKeys, writeStored } from '@/utils/browser/storage'
import { ApiError, isGone } from './api'
import { call } from './call'
import { oneByOne } from './oneByOne'

// A stopped session stays on the device until the server has confirmed it, apart from the timer's own state:
// so the next session of the same book can begin before this one has arrived.

/** A reading session as the server is told of it. */
export type SentSession = Calls['POST /sessions']['body']

interface UnsentSession {
  /** Only the app of this reader sends it. */
  readerId: Id
  session: SentSession
}

const keyPrefix = 'ruvo.unsent.'

/** How long an answer may take, in milliseconds. */
const patience = 10_000

/**
 * Makes the function that saves sessions and their new end pages, in the order in which they were given. `take` gets
 * every answer, also one for which the reader no longer waits.
 */
export function sessionSender(take: (result: SessionResult, readerId: Id) => void) {
  const inOrder = oneByOne()
  /** The last save of each session, while it has no answer or when it was refused: it isn't sent once more. */
  const sent = new Map<Id, { body: string, saved: Promise<SessionResult> }>()

  function send(readerId: Id, session: SentSession): Promise<SessionResult> {
    const body = JSON.stringify(session)
    const last = sent.get(session.id)
    if (last?.body === body) return last.saved

    const saved = inOrder(() => post(session))
    const save = { body, saved }
    sent.set(session.id, save)
    const settle = () => { if (sent.get(session.id) === save) sent.delete(session.id) }
    const forget = () => {
      // The reader may have given another end page since.
      const key = keyPrefix + session.id
      if (JSON.stringify(readStored<UnsentSession>(key)?.session) === body) writeStored(key, null)
    }
    saved.then(result => {
      settle()
      forget()
      take(result, readerId)
    }, error => {
      if (!isRefused(error)) settle()
      if (isGone(error)) forget()
    })
    return saved
  }

  return async function sendSession(readerId: Id, session: SentSession): Promise<SessionResult> {
    writeStored(keyPrefix + session.id, { readerId, session } satisfies UnsentSession)
    // Others may be on their way before it, and the reader waits no longer for that.
    const tooLate = promiseTimeout(patience, true).catch(() => { throw new ApiError(0, 'offline') })
    return Promise.race([send(readerId, session), tooLate as Promise<never>])
  }
}

/** The server counts each id once, so a save that is given up can be sent again. */
function post(session: SentSession): Promise<SessionResult> {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), patience)
  return call('POST /sessions', { body: session, signal: limit.signal })
    .finally(() => clearTimeout(timer))
}

/** What the server may not know yet of a reader's sessions, oldest first. */
export function unsentSessions(readerId: Id): SentSession[] {
  return storedKeys(keyPrefix)
    .map(key => readStored<UnsentSession>(key))
    .flatMap(unsent => unsent?.readerId === readerId ? unsent.session : [])
    .sort((a, b) => a.startedAt < b.startedAt ? -1 : 1)
}

/** The server can't take it as it is: sent again, it would be refused again. */
export const isRefused = (error: unknown) => error instanceof ApiError && error.status === 400
