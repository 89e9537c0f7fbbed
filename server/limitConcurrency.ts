/** Returns a function that runs at most `maxRunning` tasks at once and queues the others. */
export function limitConcurrency(maxRunning: number) {
  const queue: (() => void)[] = []
  let running = 0

  return async <T>(task: () => Promise<T>): Promise<T> => {
    if (running >= maxRunning) await new Promise<void>(resolve => queue.push(resolve))
    else running++
    try {
      return await task()
    } finally {
      const startNext = queue.shift()
      if (startNext) startNext()
      else running--
    }
  }
}
