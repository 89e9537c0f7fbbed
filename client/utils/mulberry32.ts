/** Seeded pseudo-random numbers between 0 and 1. */
export function mulberry32(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6D2B79F5) | 0
    let mixed = Math.imul(state ^ state >>> 15, state | 1)
    mixed ^= mixed + Math.imul(mixed ^ mixed >>> 7, mixed | 61)
    // `>>> 0` makes the value unsigned. Dividing by 2 ** 32 then keeps the result below 1.
    return ((mixed ^ mixed >>> 14) >>> 0) / 2 ** 32
  }
}
