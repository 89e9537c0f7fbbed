/**
 * Returns the page that replaces the current one, or null to go back in the history. If the reader came from the
 * target, going back avoids a second entry for it in the history.
 */
export function backTarget(previous: unknown, target?: string): string | null {
  if (typeof previous !== 'string') return target ?? '/home'
  if (target === undefined || previous === target) return null
  const cameFromTarget = !target.includes('?') && previous.split(/[?#]/, 1)[0] === target
  return cameFromTarget ? null : target
}
