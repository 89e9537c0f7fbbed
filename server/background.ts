import { setMaxListeners } from 'node:events'
import { describeError } from './log'

const running = new Set<Promise<void>>()

/** Work that no caller waits for. A failure is logged and ends nothing else. */
export function runInBackground(work: () => Promise<unknown>) {
  const task = work().then(() => {}, error => console.error(describeError(error))).finally(() => running.delete(task))
  running.add(task)
}

/**
 * The same for a caller who waits for it, but no longer than so many milliseconds: then it goes on by itself. Answers
 * whether it ended in time.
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

/** Whether the server is ending. Long work then stops after its step, and goes on with the next start. */
export const isShuttingDown = () => shutdown.signal.aborted

/** Cuts off what still waits for another host a second after the server has begun to end. */
export const shutdownSignal = outgoingRequests.signal
// Every question that is on its way listens.
setMaxListeners(0, shutdownSignal)

export function shutDownBackgroundWork(): Promise<void> {
  shutdown.abort()
  setTimeout(() => outgoingRequests.abort(), 1000)
  return waitForBackgroundWork()
}

/** When all of it is done: before the database closes, and in tests. */
export async function waitForBackgroundWork() {
  while (running.size) await Promise.all(running)
}
