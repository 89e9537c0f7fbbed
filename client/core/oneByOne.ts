/** Sends writes in the order in which they were made, each when the one before has been answered. */
export function oneByOne() {
  let last: Promise<unknown> = Promise.resolve()
  return <Answer>(send: () => Promise<Answer>): Promise<Answer> => {
    const sent = last.then(send)
    last = sent.catch(() => {})
    return sent
  }
}
