/** Picks one of `count` things, fairly: 0 up to, but not including, `count`. */
export function randomIndex(count: number): number {
  const [value = 0] = crypto.getRandomValues(new Uint32Array(1))
  return value % count
}

export type RandomIndex = typeof randomIndex
