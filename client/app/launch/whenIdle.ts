import { ignoreApiError } from '@/core/faults'

const maxIdleWaitMs = 2000
const fallbackDelayMs = 200

const waitForIdle = () => new Promise<void>(resolve => {
  if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: maxIdleWaitMs })
  else setTimeout(resolve, fallbackDelayMs)
})

/** Does one thing after another whenever the app has nothing else to do. What fails is left out. */
export async function runWhenIdle(tasks: readonly (() => unknown)[]) {
  for (const task of tasks) {
    await waitForIdle()
    try {
      await task()
    } catch (error) {
      // The page that needs it asks again.
      ignoreApiError(error)
    }
  }
}
