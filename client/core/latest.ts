/**
 * Lets only the latest of overlapping calls apply its response. Each call begins with `const isNewest = startCall()`
 * and checks `isNewest()` after every `await`.
 */
export function latestOnly() {
  let latestCall = 0
  return function startCall() {
    const thisCall = ++latestCall
    return function isNewest() { return thisCall === latestCall }
  }
}

/**
 * Drops a response if a later call's response has already been applied. Unlike with `latestOnly()`, an earlier response
 * still counts if the latest call fails. Each call begins with `const acceptInOrder = startCall()`, and applies its
 * response only if `acceptInOrder()` returns true.
 */
export function responsesInOrder() {
  let latestCall = 0
  let latestApplied = 0
  return function startCall() {
    const thisCall = ++latestCall
    return function acceptInOrder() {
      const isOutdated = thisCall < latestApplied
      if (isOutdated) return false
      latestApplied = thisCall
      return true
    }
  }
}

/**
 * Repeats loads that a change has made stale: the request began before the change and the response arrived after it.
 * Code that makes such a change calls `invalidate()` when the server has responded.
 */
export function staleGuard() {
  let changes = 0

  async function loadFresh<Result>(load: () => Promise<Result>): Promise<Result> {
    const changesAtStart = changes
    const result = await load()
    return changes === changesAtStart ? result : loadFresh(load)
  }
  return { loadFresh, invalidate: () => { changes++ } }
}

export type StaleGuard = ReturnType<typeof staleGuard>
