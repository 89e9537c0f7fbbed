/** Returns a function that runs at most `maxRunning` tasks at once and queues the others. */
export function limitConcurrency(maxRunning: number) {
  const queue: (() => void)[] = []
  let runningCount = 0

  return async <T>(task: () => Promise<T>): Promise<T> => {
    if (runningCount < maxRunning) runningCount++
    else await new Promise<void>(startTask => queue.push(startTask))
    try {
      return await task()
    } finally {
      const startNextTask = queue.shift()
      if (startNextTask) startNextTask()
      else runningCount--
    }
  }
}
