/** Returns a function that runs async calls in order, each after the previous one has succeeded or failed. */
export function serialQueue() {
  /** Resolves when the queue is empty. */
  let queueEnd: Promise<unknown> | null = null

  return function enqueue<Result>(send: () => Promise<Result>): Promise<Result> {
    const result = queueEnd ? queueEnd.then(send) : send()
    const newEnd = result.catch(() => {}).then(() => { if (queueEnd === newEnd) queueEnd = null })
    queueEnd = newEnd
    return result
  }
}
