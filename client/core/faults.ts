import { isChunkLoadError } from './chunkLoadError'
import { logCrash } from './crashLog'

const loggedErrors = new WeakSet<object>()

/**
 * Whoever catches what went wrong passes it on here. What carries a code, as the server's refusals do, is no fault of
 * ours, nor is a part of the app that could not be fetched; anything else goes to the console and the crash log, once.
 * Yields whether it was one.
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

/** For what is done on the side, where a failure is nobody's concern: `await load().catch(ignoreApiError) ?? []`. */
export function ignoreApiError(thrown: unknown): undefined {
  logUnexpectedError(thrown)
}
