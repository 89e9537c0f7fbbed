/**
 * Lets only the newest of overlapping calls apply its answer. Each call begins by taking a turn,
 * and asks it after every wait: `const isNewest = takeTurn()`.
 */
export function latestCall() {
  let newest = 0
  return () => {
    const turn = ++newest
    return () => turn === newest
  }
}

/**
 * Lets answers to the same question apply in the order in which it was asked: one that a later answer has overtaken
 * doesn't, but should the latest call fail, an earlier one still counts. Asked once, when the answer is there:
 * `const isNews = takeTurn()`.
 */
export function answersInOrder() {
  let asked = 0
  let applied = 0
  return () => {
    const turn = ++asked
    return () => {
      if (turn < applied) return false
      applied = turn
      return true
    }
  }
}
