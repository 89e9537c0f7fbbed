/** Returns a function that sends writes in order, each after the previous one has succeeded or failed. */
export function serialQueue() {
  let lastSettled: Promise<unknown> | null = null

  return <Result>(send: () => Promise<Result>): Promise<Result> => {
    const result = lastSettled ? lastSettled.then(send) : send()
    const settled = result.catch(() => {}).then(() => { if (lastSettled === settled) lastSettled = null })
    lastSettled = settled
    return result
  }
}
