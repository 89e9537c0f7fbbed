// A badge is drawn in a square of 80, whose middle is (0, 0).

/** The first level lies around the disc, and every further one outside the last. */
export const ringRadius = (level: number) => 25 + 3.8 * level

/** An arc that begins at the top of a ring and covers a share of it, clockwise. */
export function progressArc(radius: number, share: number): string {
  const covered = Math.min(share, 0.999) // A whole turn would end where it began, and show nothing.
  const angle = covered * 2 * Math.PI
  const x = (radius * Math.sin(angle)).toFixed(2)
  const y = (-radius * Math.cos(angle)).toFixed(2)
  return `M0 ${-radius}A${radius} ${radius} 0 ${covered > 0.5 ? 1 : 0} 1 ${x} ${y}`
}
