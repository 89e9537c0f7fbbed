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
