import { promiseTimeout } from '@vueuse/core'
import type { Calls } from '@contract/calls'
import type { Id, Instant, ProgressResult, SessionResult } from '@contract/records'
import { readStoredJson, readStoredText, storedKeys, writeStoredJson } from '@/utils/browser/storage'
import { parseDayKey } from '@/utils/dates/days'
import { ApiError, isNotFound, isNetworkError } from './api'
import { call } from './call'
import { serialQueue } from './serialQueue'

// What was read stays on the device until the server has confirmed it. A session does so apart from the timer's own
// state: so the next one of the same book can begin before this one has arrived.

/** A session as the server is told of it. */
export type SessionEntry = Calls['POST /sessions']['body']

/** Progress typed by hand, and when that was. */
export type ProgressEntry = Calls['POST /library/:id/progress']['body'] & { id: Id, userBookId: Id, at: Instant }

export type ReadingEntry = SessionEntry | ProgressEntry

export const isSessionEntry = (reading: ReadingEntry): reading is SessionEntry => 'startedAt' in reading

interface StoredReading {
  /** Only the app of this reader sends it. */
  readerId: Id
  reading: ReadingEntry
  /** So an app from before progress was kept, too, has left what it couldn't send. */
  session?: SessionEntry
}

const keyPrefix = 'ruvo.unsent.'

/** How long an answer may take, in milliseconds. */
const timeoutMs = 10_000
/** So long, in milliseconds, typed progress waits for a session: something in between may let through all but that. */
const maxSessionWaitMs = 86_400_000

export function storeUnsent(readerId: Id, reading: ReadingEntry) {
  writeStoredJson(keyPrefix + reading.id, { readerId, reading } satisfies StoredReading)
}

/** Since when the book stands on its page, as the server sees it. */
export function endTimeOf(reading: ReadingEntry): number {
  if (!isSessionEntry(reading)) return Date.parse(reading.at)
  const end = Date.parse(reading.startedAt) + reading.durationS * 1000
  return reading.earlier ? Math.max(end, Number(parseDayKey(reading.localDate))) : end
}

/** What the server may not know yet of a reader, oldest first. */
export function unsentReadings(readerId: Id): ReadingEntry[] {
  return storedKeys(keyPrefix)
    .map(key => readStoredJson<Partial<StoredReading>>(key))
    .flatMap(stored => stored?.readerId === readerId ? stored.reading ?? stored.session ?? [] : [])
    .sort((a, b) => endTimeOf(a) - endTimeOf(b))
}

/** A session as it was last saved, while the server may not know of that. */
export const findUnsentSession = (readerId: Id, id: Id) =>
  unsentReadings(readerId).filter(isSessionEntry).find(session => session.id === id)

const saveNumberKey = 'ruvo.saves'

/** Tells the server which of two saves of a session is the newer one, whatever window made it. */
export function nextSaveNumber(): number {
  const save = (Number(readStoredText(saveNumberKey)) || 0) + 1
  writeStoredJson(saveNumberKey, save)
  return save
}

/**
 * Makes the function that sends what was read, in the order in which it was given. `take` gets every answer, also one
 * for which the reader no longer waits.
 */
export function createOutbox(onSaved: (result: ProgressResult | SessionResult, readerId: Id) => void) {
  const enqueue = serialQueue()
  /** The last sending of each, while it has no answer or when it was refused: it isn't sent once more. */
  const attempts = new Map<Id, { body: string, result: Promise<ProgressResult> }>()
  /** Those that got another answer than a yes: nothing waits for them. */
  const rejectedIds = new Set<Id>()

  /**
   * Progress that was typed after a session reaches the server after it. Otherwise a session's page further on would
   * count there as the newer word.
   */
  function mustWaitForSession(readerId: Id, reading: ReadingEntry): boolean {
    const typedAt = endTimeOf(reading)
    if (isSessionEntry(reading) || Date.now() - typedAt > maxSessionWaitMs) return false
    return unsentReadings(readerId)
      .filter(isSessionEntry)
      .filter(session => session.userBookId === reading.userBookId && endTimeOf(session) <= typedAt)
      .some(session => !rejectedIds.has(session.id))
  }

  function send(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    const body = JSON.stringify(reading)
    const lastAttempt = attempts.get(reading.id)
    if (lastAttempt?.body === body) return lastAttempt.result

    const result = enqueue(async () => {
      if (mustWaitForSession(readerId, reading)) throw new ApiError(0, 'offline')
      return postReading(reading)
    })
    const attempt = { body, result }
    attempts.set(reading.id, attempt)
    const removeAttempt = () => { if (attempts.get(reading.id) === attempt) attempts.delete(reading.id) }
    const removeStored = () => {
      // The reader may have given another end page since.
      const key = keyPrefix + reading.id
      if (JSON.stringify(readStoredJson<StoredReading>(key)?.reading) === body) writeStoredJson(key, null)
    }
    result.then(saved => {
      removeAttempt()
      removeStored()
      onSaved(saved, readerId)
    }, error => {
      const failure = classifyFailure(error)
      if (failure !== 'offline') rejectedIds.add(reading.id)
      if (failure !== 'invalid') removeAttempt()
      // A session that is refused may get another end page. Progress goes back to what it was.
      const isFinal = failure === 'not found' || (failure === 'invalid' && !isSessionEntry(reading))
      if (isFinal) removeStored()
    })
    return result
  }

  return async function sendReading(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    storeUnsent(readerId, reading)
    // Others may be on their way before it, and the reader waits no longer for that.
    const tooLate = promiseTimeout(timeoutMs, true).catch(() => { throw new ApiError(0, 'offline') })
    return Promise.race([send(readerId, reading), tooLate as Promise<never>])
  }
}

/** The device's clock may be wrong: what was given so recently, in milliseconds, counts as given now. */
const recentMs = 60_000
const timeUnlessRecent = ({ at }: ProgressEntry) => Date.now() - Date.parse(at) < recentMs ? undefined : at

/** The server counts each id once, so what is given up can be sent again. */
const postReading = (reading: ReadingEntry): Promise<ProgressResult> => isSessionEntry(reading)
  ? call('POST /sessions', { body: reading, timeoutMs })
  : call('POST /library/:id/progress', {
      params: { id: reading.userBookId }, body: { ...reading, at: timeUnlessRecent(reading) }, timeoutMs,
    })

/** Only the server's own 400 makes a reading invalid. A proxy's 400 has no error code, and a retry may succeed. */
function classifyFailure(error: unknown): 'offline' | 'not found' | 'invalid' | 'other' {
  if (isNetworkError(error)) return 'offline'
  if (isNotFound(error)) return 'not found'
  return error instanceof ApiError && error.status === 400 && error.code !== 'unknown' ? 'invalid' : 'other'
}

/** Whether the reading stays stored and is sent again later. */
export const willBeRetried = (error: unknown) => ['offline', 'other'].includes(classifyFailure(error))
