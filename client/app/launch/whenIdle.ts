import { ignoreApiError } from '@/core/logErrors'

const maxIdleWaitMs = 2000
const fallbackDelayMs = 200

const waitForIdle = () => new Promise<void>(resolve => {
  if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: maxIdleWaitMs })
  else setTimeout(resolve, fallbackDelayMs)
})

/** Runs tasks one after another while the browser is idle. Failed tasks are skipped. */
export async function runWhenIdle(tasks: readonly (() => unknown)[]) {
  for (const task of tasks) {
    await waitForIdle()
    try {
      await task()
    } catch (error) {
      // The page that needs the data loads it again.
      ignoreApiError(error)
    }
  }
}
