const mostAtOnce = 6
const waiting: (() => void)[] = []
let running = 0

/** Runs a request to the outside catalogue, a few at a time, so that a long list of books doesn't overrun it. */
export async function inTurn<T>(request: () => Promise<T>): Promise<T> {
  if (running >= mostAtOnce) await new Promise<void>(resolve => waiting.push(resolve))
  else running++
  try {
    return await request()
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}
