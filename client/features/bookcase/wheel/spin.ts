/** Number of full turns before the wheel stops. */
const wholeTurns = 5

/** Share of a slice in which the pin can stop, so that the pin is never close to the next slice. */
const spread = 0.6

/** Converts an angle to the equivalent angle between 0 and 360 degrees. */
const normalise = (angle: number) => ((angle % 360) + 360) % 360

/**
 * Returns the rotation at which the pin points to a slice, clockwise from the current one. `chance`, from 0 to below 1,
 * chooses the position within the slice.
 */
export function rotationTo(index: number, count: number, rotation: number, chance = Math.random()): number {
  const slice = 360 / count
  const landing = (index + 0.5 + (chance - 0.5) * spread) * slice
  return rotation + normalise(normalise(-landing) - normalise(rotation)) + wholeTurns * 360
}
