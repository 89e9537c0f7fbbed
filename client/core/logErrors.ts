import { isChunkLoadError } from './chunkLoadError'
import { logCrash } from './crashLog'

const loggedErrors = new WeakSet<object>()

/**
 * Writes an error to the console and the crash log, once, if it is a fault in the app. Errors with a `code`, such as
 * `ApiError`, and chunks that failed to load aren't. Returns whether the error is a fault in the app.
 */
export function logUnexpectedError(thrown: unknown): boolean {
  if (isChunkLoadError(thrown)) return false
  if (typeof thrown === 'object' && thrown !== null) {
    if ('code' in thrown) return false
    if (loggedErrors.has(thrown)) return true
    loggedErrors.add(thrown)
  }
  console.error('[ruvo]', thrown)
  logCrash(thrown)
  return true
}

/** Ignores failed calls in background work, but logs faults in the app: `await load().catch(ignoreApiError) ?? []`. */
export function ignoreApiError(thrown: unknown): undefined {
  logUnexpectedError(thrown)
}
