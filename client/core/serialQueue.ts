/** Returns a function that sends writes in order, each after the previous one has succeeded or failed. */
export function serialQueue() {
  let last: Promise<unknown> | null = null

  return <Result>(send: () => Promise<Result>): Promise<Result> => {
    const result = last ? last.then(send) : send()
    const settled = result.then(() => {}, () => {}).then(() => { if (last === settled) last = null })
    last = settled
    return result
  }
}
