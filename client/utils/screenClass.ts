/**
 * Sorts widths into three classes; each limit belongs to the wider class.
 */
export type ScreenClass = 'phone' | 'tablet' | 'wide'

export const tabletFrom = 700
export const wideFrom = 1100

export function screenClassOf(width: number): ScreenClass {
  if (width >= wideFrom) return 'wide'
  return width >= tabletFrom ? 'tablet' : 'phone'
}
