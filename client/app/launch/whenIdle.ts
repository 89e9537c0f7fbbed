import { ignoreApiError } from '@/core/faults'

const longestWait = 2000
const pause = 200

const idleMoment = () => new Promise<void>(resolve => {
  if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: longestWait })
  else setTimeout(resolve, pause)
})

/** Does one thing after another whenever the app has nothing else to do. What fails is left out. */
export async function runWhenIdle(tasks: readonly (() => unknown)[]) {
  for (const task of tasks) {
    await idleMoment()
    try {
      await task()
    } catch (error) {
      // The page that needs it asks again.
      ignoreApiError(error)
    }
  }
}
