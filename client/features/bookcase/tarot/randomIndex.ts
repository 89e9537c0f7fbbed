/** Returns a random index from 0 to below `count`. */
export function randomIndex(count: number): number {
  const [value = 0] = crypto.getRandomValues(new Uint32Array(1))
  return value % count
}

export type RandomIndex = typeof randomIndex
