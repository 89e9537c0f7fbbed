/**
 * Polish has a form of its own for "a few": counts ending in 2, 3 or 4, but not in 12, 13 or 14.
 * Four cases read none, one, few, many; three read one, few, many; two read one, other.
 */
export function polishPluralRule(count: number, cases: number): number {
  const n = Math.abs(count)
  if (cases === 2) return n === 1 ? 0 : 1
  if (cases === 4 && n === 0) return 0

  const oneIndex = cases - 3
  if (n === 1) return oneIndex
  const isFew = n % 10 >= 2 && n % 10 <= 4 && !(n % 100 >= 12 && n % 100 <= 14)
  return isFew ? oneIndex + 1 : oneIndex + 2
}

/** In French zero and one and a half are still singular. Three cases read none, one, more. */
export function frenchPluralRule(count: number, cases: number): number {
  const n = Math.abs(count)
  return cases === 2 ? Number(n >= 2) : Math.min(Math.floor(n), 2)
}
