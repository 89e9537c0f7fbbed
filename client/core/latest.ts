/**
 * Lets only the newest of overlapping calls apply its answer. Each call begins by taking a turn,
 * and asks it after every wait: `const isNewest = startCall()`.
 */
export function latestOnly() {
  let latestCall = 0
  return () => {
    const thisCall = ++latestCall
    return () => thisCall === latestCall
  }
}

/**
 * Lets answers to the same question apply in the order in which it was asked: one that a later answer has overtaken
 * doesn't, but should the latest call fail, an earlier one still counts. Asked once, when the answer is there:
 * `const isNews = startCall()`.
 */
export function responsesInOrder() {
  let latestCall = 0
  let latestApplied = 0
  return () => {
    const thisCall = ++latestCall
    return () => {
      if (thisCall < latestApplied) return false
      latestApplied = thisCall
      return true
    }
  }
}

/**
 * For loads that a change can overtake: an answer asked for before the change and arriving after it is out of date, and
 * asked for anew. Whoever makes such a change calls `invalidate()` when the server has dealt with it.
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
