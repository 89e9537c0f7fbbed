import { expect, it } from 'vitest'
import { commonestColour } from './tint'

/** 40 × 60 pixels, each as the function says. */
function picture(pixel: (x: number, y: number) => number[]): Uint8Array {
  return Uint8Array.from(Array.from({ length: 40 * 60 }, (_, at) => pixel(at % 40, Math.floor(at / 40))).flat())
}

const red = [200, 16, 32, 255]
const blue = [0, 0, 255, 255]

it.each([
  ['the mean of the commonest kind', picture(x => x % 4 === 0 ? blue : x % 2 ? red : [202, 18, 34, 255]), '#C91121'],
  ['no edge', picture((x, y) => x < 2 || x > 37 || y < 3 || y > 56 ? blue : x < 20 ? red : [x * 6, y * 4, 0, 255]), '#C81020'],
  ['the first met of two alike', picture(x => x < 20 ? blue : red), '#0000FF'],
  ['no transparent pixel', picture((x, y) => x === 20 && y === 30 ? blue : [9, 9, 9, 254]), '#0000FF'],
  ['nothing', picture(() => [9, 9, 9, 0]), null],
])('takes %s', (_, pixels, colour) => {
  expect(commonestColour(pixels)).toBe(colour)
})
