/** Before it comes to rest, the wheel goes round so many times. */
const wholeTurns = 5

/** The pin stays at least a fifth of a slice away from the next one. */
const spread = 0.6

/** An angle as it looks: 0 to below 360 degrees. */
const visible = (angle: number) => ((angle % 360) + 360) % 360

/**
 * Where a wheel of `count` slices has to turn to, clockwise and from where it stands, so that the pin at the top points
 * at one of them. `chance`, 0 to below 1, says where within the slice.
 */
export function rotationTo(index: number, count: number, rotation: number, chance = Math.random()): number {
  const slice = 360 / count
  const landing = (index + 0.5 + (chance - 0.5) * spread) * slice
  return rotation + visible(visible(-landing) - visible(rotation)) + wholeTurns * 360
}
