/**
 * The page that takes the place of the present one, or null for a step back in the history.
 * A target that the reader came from is never put on top of itself.
 */
export function backTarget(previous: unknown, target?: string): string | null {
  if (typeof previous !== 'string') return target ?? '/home'
  if (target === undefined || previous === target) return null
  const cameFromTarget = !target.includes('?') && previous.split(/[?#]/, 1)[0] === target
  return cameFromTarget ? null : target
}
