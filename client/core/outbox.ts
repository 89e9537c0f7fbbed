import { promiseTimeout } from '@vueuse/core'
import type { Calls } from '@contract/calls'
import type { Id, Instant, ProgressResult, SessionResult } from '@contract/records'
import { readStoredJson, readStoredText, storedKeys, writeStoredJson } from '@/utils/browser/storage'
import { parseDayKey } from '@/utils/dates/days'
import { ApiError, isNotFound, isNetworkError } from './api'
import { call } from './call'
import { serialQueue } from './serialQueue'

// Sessions and typed progress are stored on the device until the server has confirmed them. Sessions are stored apart
// from the timer's state, so that the next session of the same book can begin before the last one is sent.

/** A reading session as it is sent to the server. */
export type SessionEntry = Calls['POST /sessions']['body']

/** Progress that the reader has entered by hand. `at` is the time of the entry. */
export type ProgressEntry = Calls['POST /library/:id/progress']['body'] & { id: Id, userBookId: Id, at: Instant }

export type ReadingEntry = SessionEntry | ProgressEntry

export const isSessionEntry = (reading: ReadingEntry): reading is SessionEntry => 'startedAt' in reading

interface StoredReading {
  /** The entry is sent only while this reader is signed in. */
  readerId: Id
  reading: ReadingEntry
  /** Older app versions stored only sessions, in this field. */
  session?: SessionEntry
}

const keyPrefix = 'ruvo.unsent.'

/** Time until a reading must have been saved. After that, it counts as unsent. */
const timeoutMs = 10_000
/** Typed progress waits at most this long for earlier readings to be sent, since that may never succeed. */
const maxWaitForEarlierReadingMs = 86_400_000

export function storeUnsent(readerId: Id, reading: ReadingEntry) {
  writeStoredJson(keyPrefix + reading.id, { readerId, reading } satisfies StoredReading)
}

/** Returns the time at which the reader reached the position, calculated as on the server. */
export function endTimeOf(reading: ReadingEntry): number {
  if (!isSessionEntry(reading)) return Date.parse(reading.at)
  const end = Date.parse(reading.startedAt) + reading.durationS * 1000
  return reading.earlier ? Math.max(end, Number(parseDayKey(reading.localDate))) : end
}

/** Returns the reader's entries that the server hasn't confirmed, oldest first. */
export function unsentReadings(readerId: Id): ReadingEntry[] {
  return storedKeys(keyPrefix)
    .map(key => readStoredJson<Partial<StoredReading>>(key))
    .flatMap(stored => stored?.readerId === readerId ? stored.reading ?? stored.session ?? [] : [])
    .sort((a, b) => endTimeOf(a) - endTimeOf(b))
}

/**
 * Returns the book's unsent readings that must reach the server before this progress, oldest first. Otherwise, their
 * positions could replace the typed one.
 */
export function unsentReadingsBefore(readerId: Id, progress: ProgressEntry): ReadingEntry[] {
  const typedAt = endTimeOf(progress)
  return unsentReadings(readerId).filter(reading => {
    if (reading.userBookId !== progress.userBookId) return false
    // Two progress entries with the same time must not wait for each other. Sessions never wait, so they may have the
    // same time.
    return isSessionEntry(reading) ? endTimeOf(reading) <= typedAt : endTimeOf(reading) < typedAt
  })
}

/** Finds the latest version of a session that the server hasn't confirmed. */
export const findUnsentSession = (readerId: Id, id: Id) =>
  unsentReadings(readerId).filter(isSessionEntry).find(session => session.id === id)

const saveNumberKey = 'ruvo.saves'
/** The number of saves without an entered position. It is the lowest, so that they never replace an entered one. */
export const saveNumberWithoutPosition = 0

/** Whether the reader has entered the end position. False for sessions of older app versions, without save numbers. */
export const hasEnteredPosition = ({ save = saveNumberWithoutPosition }: SessionEntry): boolean =>
  save !== saveNumberWithoutPosition

/** Numbers the saves of all windows from 1 on, so that the server can tell which save of a session is the newest. */
export function nextSaveNumber(): number {
  const save = (Number(readStoredText(saveNumberKey)) || 0) + 1
  writeStoredJson(saveNumberKey, save)
  return save
}

/**
 * Creates the function that sends readings, one after another. `onSaved` is called for every saved reading, even if the
 * returned promise has already timed out.
 */
export function createOutbox(onSaved: (result: ProgressResult | SessionResult, readerId: Id) => void) {
  const enqueue = serialQueue()
  /** The results of pending and invalid requests by their body. The same body isn't sent again. */
  const resultsByBody = new Map<string, Promise<ProgressResult>>()
  /** Readings that the server has responded to with an error. Typed progress doesn't wait for them. */
  const refusedIds = new Set<Id>()

  function enqueueReading(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    const body = JSON.stringify(reading)
    const existingResult = resultsByBody.get(body)
    if (existingResult) return existingResult

    const result = enqueue(async () => {
      if (mustWaitForEarlierReading(readerId, reading, refusedIds)) throwRetryLaterError()
      return postReading(reading)
    })
    resultsByBody.set(body, result)
    result.then(saved => {
      resultsByBody.delete(body)
      removeStoredReading(reading.id, body)
      onSaved(saved, readerId)
    }, error => handleFailure(error, reading, body))
    return result
  }

  function handleFailure(error: unknown, reading: ReadingEntry, body: string) {
    const failure = classifyFailure(error)
    const wasRefused = failure !== 'offline'
    if (wasRefused) refusedIds.add(reading.id)
    const maySendSameBodyAgain = failure !== 'invalid'
    if (maySendSameBodyAgain) resultsByBody.delete(body)
    // Keep an invalid session, since the reader may correct its end page. Invalid progress is rolled back.
    const isInvalidProgress = failure === 'invalid' && !isSessionEntry(reading)
    if (failure === 'not found' || isInvalidProgress) removeStoredReading(reading.id, body)
  }

  return async function sendReading(readerId: Id, reading: ReadingEntry): Promise<ProgressResult> {
    storeUnsent(readerId, reading)
    // The timeout includes the wait for earlier readings in the queue.
    const timeout = promiseTimeout(timeoutMs).then(throwRetryLaterError)
    return Promise.race([enqueueReading(readerId, reading), timeout])
  }
}

/** Rejects as if there were no connection, so that the reading stays stored and is sent again later. */
function throwRetryLaterError(): never {
  throw new ApiError(0, 'offline')
}

/** Whether typed progress must wait because an earlier reading of its book is still unsent and hasn't been refused. */
function mustWaitForEarlierReading(readerId: Id, reading: ReadingEntry, refusedIds: ReadonlySet<Id>): boolean {
  if (isSessionEntry(reading)) return false
  const hasWaitedTooLong = Date.now() - endTimeOf(reading) > maxWaitForEarlierReadingMs
  if (hasWaitedTooLong) return false
  return unsentReadingsBefore(readerId, reading).some(({ id }) => !refusedIds.has(id))
}

/** Keeps the stored reading if the reader has changed it since `sentBody` was sent, for example its end page. */
function removeStoredReading(id: Id, sentBody: string) {
  const storedReading = readStoredJson<StoredReading>(keyPrefix + id)?.reading
  if (JSON.stringify(storedReading) === sentBody) writeStoredJson(keyPrefix + id, null)
}

/** The device's clock may be wrong. So the server sets the time of progress that was typed within this time. */
const recentMs = 60_000
const timeUnlessRecent = ({ at }: ProgressEntry) => Date.now() - Date.parse(at) < recentMs ? undefined : at

/** The server counts each id only once, so a reading can safely be sent again after a timeout. */
function postReading(reading: ReadingEntry): Promise<ProgressResult> {
  const ageMs = Math.max(0, Date.now() - endTimeOf(reading))
  if (isSessionEntry(reading)) return call('POST /sessions', { body: { ...reading, ageMs }, timeoutMs })
  const body = { ...reading, at: timeUnlessRecent(reading), ageMs }
  return call('POST /library/:id/progress', { params: { id: reading.userBookId }, body, timeoutMs })
}

/** Only the server's own 400 makes a reading invalid. A proxy's 400 has no error code, and a retry may succeed. */
function classifyFailure(error: unknown): 'offline' | 'not found' | 'invalid' | 'other' {
  if (isNetworkError(error)) return 'offline'
  if (isNotFound(error)) return 'not found'
  return error instanceof ApiError && error.status === 400 && error.code !== 'unknown' ? 'invalid' : 'other'
}

/** Whether the reading stays stored and is sent again later. */
export const willBeRetried = (error: unknown) => ['offline', 'other'].includes(classifyFailure(error))
