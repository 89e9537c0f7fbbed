import { ApiError } from '@/core/api'
import { ignoreApiError, logUnexpectedError } from '@/core/logErrors'

/** The reason why the app can't start: the device is offline, or the server is down. */
export type LaunchFailure = 'offline' | 'down'

export type LaunchOutcome = 'open' | LaunchFailure

/** Milliseconds since the page began to load. If the app opened earlier, the launch layer would only flash. */
const earliestOpenAt = 400

interface Launch {
  /** Resolves to the reader, or null for a guest. The launch fails only if this rejects. */
  signIn: () => Promise<unknown>
  /** Preloads the first pages. */
  preload: () => Promise<unknown>
  isOnline: () => boolean
  /** Milliseconds since the page began to load. */
  now: () => number
  /** The time at which the app is shown even if preloading isn't finished. */
  deadline: number
}

/** Resolves when the app can be shown, or can't start. */
export async function waitForLaunch({ signIn, preload, isOnline, now, deadline }: Launch): Promise<LaunchOutcome> {
  const waitUntil = (time: number) => new Promise(resolve => { setTimeout(resolve, time - now()) })
  try {
    const reader = await signIn()
    const preloading = reader ? preload().catch(ignoreApiError) : null
    const readyToOpen = Promise.all([preloading, waitUntil(earliestOpenAt)])
    await Promise.race([readyToOpen, waitUntil(deadline)])
    return 'open'
  } catch (error) {
    logUnexpectedError(error)
    return launchOutcome(error, isOnline())
  }
}

export function launchOutcome(error: unknown, online = true): LaunchFailure {
  return !online || (error instanceof ApiError && error.status === 0) ? 'offline' : 'down'
}
