/**
 * Polish has a separate plural for "a few": counts ending in 2, 3 or 4, but not in 12, 13 or 14.
 * Texts with four cases have none, one, few and many; with three: one, few, many; with two: one, other.
 */
export function polishPluralRule(count: number, cases: number): number {
  const n = Math.abs(count)
  if (cases === 2) return n === 1 ? 0 : 1
  const hasCaseForNone = cases === 4
  if (hasCaseForNone && n === 0) return 0

  const oneIndex = hasCaseForNone ? 1 : 0
  if (n === 1) return oneIndex
  const endsIn2To4 = n % 10 >= 2 && n % 10 <= 4
  const endsIn12To14 = n % 100 >= 12 && n % 100 <= 14
  return endsIn2To4 && !endsIn12To14 ? oneIndex + 1 : oneIndex + 2
}

/** In French, all counts below 2 are singular, even 0 and 1.5. Texts with three cases have none, one and more. */
export function frenchPluralRule(count: number, cases: number): number {
  const n = Math.abs(count)
  return cases === 2 ? Number(n >= 2) : Math.min(Math.floor(n), 2)
}
