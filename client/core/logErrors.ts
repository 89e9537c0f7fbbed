import { isChunkLoadError } from './chunkLoadError'
import { logCrash } from './crashLog'

const loggedErrors = new WeakSet<object>()

const isObject = (thrown: unknown) => typeof thrown === 'object' && thrown !== null

/** Whether an error has a `code`, as `ApiError` does, or is a failed chunk load. Others are faults in the app. */
export const isExpectedError = (thrown: unknown) => isChunkLoadError(thrown) || (isObject(thrown) && 'code' in thrown)

/** Writes a fault in the app to the console and the crash log, but each one only once. */
export function logUnexpectedError(thrown: unknown) {
  if (isExpectedError(thrown)) return
  if (isObject(thrown)) {
    if (loggedErrors.has(thrown)) return
    loggedErrors.add(thrown)
  }
  console.error('[ruvo]', thrown)
  logCrash(thrown)
}

/** Ignores failed calls in background work, but logs faults in the app: `await load().catch(ignoreApiError) ?? []`. */
export function ignoreApiError(thrown: unknown): undefined {
  logUnexpectedError(thrown)
}
