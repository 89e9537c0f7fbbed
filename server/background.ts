import { setMaxListeners } from 'node:events'
import { describeError } from './log'

const runningTasks = new Set<Promise<void>>()

/** Runs work that no request waits for, and logs its errors. */
export function runInBackground(work: () => Promise<unknown>) {
  const logError = (error: unknown) => console.error(describeError(error))
  const task = work().then(() => {}, logError).finally(() => runningTasks.delete(task))
  runningTasks.add(task)
}

/**
 * Runs work in the background and waits for it until the timeout. After that, the work continues on its own. Returns
 * whether it finished in time.
 */
export function waitUpTo(timeoutMs: number, work: () => Promise<unknown>): Promise<boolean> {
  return new Promise(resolve => {
    const timer = setTimeout(() => resolve(false), timeoutMs)
    runInBackground(() => work().finally(() => {
      clearTimeout(timer)
      resolve(true)
    }))
  })
}

const shutdown = new AbortController()
const outgoingRequests = new AbortController()

/** Whether the server is shutting down. Long jobs then stop after their current step and resume at the next start. */
export const isShuttingDown = () => shutdown.signal.aborted

/** Aborts pending requests to other hosts, one second after the shutdown has started. */
export const shutdownSignal = outgoingRequests.signal
// Every pending request adds an abort listener, so lift Node's warning limit.
setMaxListeners(0, shutdownSignal)

export function shutDownBackgroundWork(): Promise<void> {
  shutdown.abort()
  setTimeout(() => outgoingRequests.abort(), 1000)
  return waitForBackgroundWork()
}

/** Waits until all background work is done, before the database closes and in tests. */
export async function waitForBackgroundWork() {
  while (runningTasks.size) await Promise.all(runningTasks)
}
