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

interface KeptReading {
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
const longestWait = 86_400_000

export function storeUnsent(readerId: Id, reading: ReadingEntry) {
  writeStoredJson(keyPrefix + reading.id, { readerId, reading } satisfies KeptReading)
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
    .map(key => readStoredJson<Partial<KeptReading>>(key))
    .flatMap(kept => kept?.readerId === readerId ? kept.reading ?? kept.session ?? [] : [])
    .sort((a, b) => endTimeOf(a) - endTimeOf(b))
}

/** A session as it was last saved, while the server may not know of that. */
export const findUnsentSession = (readerId: Id, id: Id) =>
  unsentReadings(readerId).filter(isSessionEntry).find(session => session.id === id)

const savesKey = 'ruvo.saves'

/** Tells the server which of two saves of a session is the newer one, whatever window made it. */
export function nextSaveNumber(): number {
  const save = (Number(readStoredText(savesKey)) || 0) + 1
  writeStoredJson(savesKey, save)
  return save
}

/**
 * Makes the function that sends what was read, in the order in which it was given. `take` gets every answer, also one
 * for which the reader no longer waits.
 */
export function createOutbox(take: (result: ProgressResult | SessionResult, readerId: Id) => void) {
  const inOrder = serialQueue()
  /** The last sending of each, while it has no answer or when it was refused: it isn't sent once more. */
  const sent = new Map<Id, { body: string, answer: Promise<ProgressResult> }>()
  /** Those that got another answer than a yes: nothing waits for them. */
  const turnedDown = new Set<Id>()

  /**
   * Progress that was typed after a session reaches the server after it. Otherwise a session's page further on would
   * count there as the newer word.
   */
  function mustWait(readerId: Id, reading: ReadingEntry): boolean {
    const typedAt = endTimeOf(reading)
    if (isSessionEntry(reading) || Date.now() - typedAt > longestWait) return false
    return unsentReadings(readerId).some(earlier => isSessionEntry(earlier) && earlier.userBookId === reading.userBookId
      && endTimeOf(earlier) <= typedAt && !turnedDown.has(earlier.id))
  }

  function send(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    const body = JSON.stringify(reading)
    const last = sent.get(reading.id)
    if (last?.body === body) return last.answer

    const answer = inOrder(async () => {
      if (mustWait(readerId, reading)) throw new ApiError(0, 'offline')
      return post(reading)
    })
    const sending = { body, answer }
    sent.set(reading.id, sending)
    const settle = () => { if (sent.get(reading.id) === sending) sent.delete(reading.id) }
    const forget = () => {
      // The reader may have given another end page since.
      const key = keyPrefix + reading.id
      if (JSON.stringify(readStoredJson<KeptReading>(key)?.reading) === body) writeStoredJson(key, null)
    }
    answer.then(result => {
      settle()
      forget()
      take(result, readerId)
    }, error => {
      if (!isNetworkError(error)) turnedDown.add(reading.id)
      if (!isRefused(error)) settle()
      // A session that is refused may get another end page. Progress goes back to what it was.
      if (isNotFound(error) || (isRefused(error) && !isSessionEntry(reading))) forget()
    })
    return answer
  }

  return async function sendReading(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    storeUnsent(readerId, reading)
    // Others may be on their way before it, and the reader waits no longer for that.
    const tooLate = promiseTimeout(timeoutMs, true).catch(() => { throw new ApiError(0, 'offline') })
    return Promise.race([send(readerId, reading), tooLate as Promise<never>])
  }
}

/** The device's clock may be wrong: what was given so recently, in milliseconds, counts as given now. */
const justNow = 60_000
const typedEarlier = ({ at }: ProgressEntry) => Date.now() - Date.parse(at) < justNow ? undefined : at

/** The server counts each id once, so what is given up can be sent again. */
const post = (reading: ReadingEntry): Promise<ProgressResult> => isSessionEntry(reading)
  ? call('POST /sessions', { body: reading, timeoutMs })
  : call('POST /library/:id/progress', {
      params: { id: reading.userBookId }, body: { ...reading, at: typedEarlier(reading) }, timeoutMs,
    })

/** The server can't take it as it is: sent again, it would be refused again. What stands in between gives no code. */
const isRefused = (error: unknown) => error instanceof ApiError && error.status === 400 && error.code !== 'unknown'

/** It couldn't be saved for now, and is sent again by itself. */
export const willBeRetried = (error: unknown) => !isRefused(error) && !isNotFound(error)
