/** Returns the part of a progress ring to draw. Below 100%, the round ends of its line leave a visible gap. */
export function ringFraction(value: number, radius: number, lineWidth: number): number {
  const circumference = 2 * Math.PI * radius
  return value < 1 ? Math.min(value, 1 - 2 * lineWidth / circumference) : 1
}
