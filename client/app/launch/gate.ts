import { ApiError } from '@/core/api'
import { ignoreApiError, logUnexpectedError } from '@/core/faults'

/** Why the app can't start: the device has no connection, or the server no answer. */
export type LaunchFailure = 'offline' | 'down'

export type LaunchOutcome = 'open' | LaunchFailure

/** Earlier than this the launch layer would only flash. In milliseconds since the page began to load. */
const minLaunchMs = 400

interface Launch {
  /** Settles with the reader; null for a guest. Nothing but this can make the launch fail. */
  signIn: () => Promise<unknown>
  /** Gets ready what the reader sees first. */
  preload: () => Promise<unknown>
  isOnline: () => boolean
  /** Milliseconds since the page began to load. */
  now: () => number
  /** When the app is shown at the latest, ready or not. */
  latest: number
}

/** Waits until the app can be shown. */
export async function waitForLaunch({ signIn, preload, isOnline, now, latest }: Launch): Promise<LaunchOutcome> {
  const waitUntil = (time: number) => new Promise(resolve => { setTimeout(resolve, time - now()) })
  try {
    const reader = await signIn()
    const preloading = reader ? preload().catch(ignoreApiError) : null
    await Promise.race([Promise.all([preloading, waitUntil(minLaunchMs)]), waitUntil(latest)])
    return 'open'
  } catch (error) {
    logUnexpectedError(error)
    return launchOutcome(error, isOnline())
  }
}

export function launchOutcome(error: unknown, online = true): LaunchFailure {
  return !online || (error instanceof ApiError && error.status === 0) ? 'offline' : 'down'
}
