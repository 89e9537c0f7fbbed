// Badges are drawn in an 80 × 80 square with the origin at its centre.

/** Radius of the ring for a level. Each ring lies outside the previous one. */
export const ringRadius = (level: number) => 25 + 3.8 * level

/** Path of an arc that starts at the top of a ring and covers a share of it, clockwise. */
export function progressArc(radius: number, share: number): string {
  const covered = Math.min(share, 0.999) // A full circle would end where it starts, and show nothing.
  const angle = covered * 2 * Math.PI
  const x = (radius * Math.sin(angle)).toFixed(2)
  const y = (-radius * Math.cos(angle)).toFixed(2)
  return `M0 ${-radius}A${radius} ${radius} 0 ${covered > 0.5 ? 1 : 0} 1 ${x} ${y}`
}
