/** Sends writes in the order in which they were made, each when the one before has been answered. */
export function serialQueue() {
  let last: Promise<unknown> | null = null

  return <Answer>(send: () => Promise<Answer>): Promise<Answer> => {
    const sent = last ? last.then(send) : send()
    const settled = sent.then(() => {}, () => {}).then(() => { if (last === settled) last = null })
    last = settled
    return sent
  }
}
