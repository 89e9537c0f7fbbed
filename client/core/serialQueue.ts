/** Sends writes in the order in which they were made, each when the one before has been answered. */
export function serialQueue() {
  let last: Promise<unknown> | null = null

  return <Result>(send: () => Promise<Result>): Promise<Result> => {
    const result = last ? last.then(send) : send()
    const settled = result.then(() => {}, () => {}).then(() => { if (last === settled) last = null })
    last = settled
    return result
  }
}
