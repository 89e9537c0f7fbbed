/*
 * Checks the text hash, the sorting of colours into named cover colours, and the main colour of a
 * picture. The pictures are painted by small functions of x and y, so each case shows which pixels
 * compete.
 */
import { expect, test } from 'vitest'
import { coverColorName, coverColors, dominantColor, fnv1a32 } from './colours'

test('matches the published FNV-1a hashes', () => {
  expect(fnv1a32('')).toBe(2166136261)
  // This hash is above 2^31, so it would come out negative without the final `>>> 0`.
  expect(fnv1a32('a')).toBe(0xE40C292C)
})

// The cover colours must map back to their own keys. The two greys lie on either side of lightness
// 0.5: 128 / 255 is just above it, 127 / 255 just below.
test.each([
  ...coverColors.map(({ key, hex }): [string, string] => [hex, key]),
  ['#F4E1D8', 'pink'], ['#E9DCC3', 'white'], ['#24312C', 'green'], ['#CFD8CF', 'green'], ['#C9B27C', 'brown'],
  ['#F9D1AD', 'orange'], ['#4E1218', 'red'], ['#3D4A58', 'blue'],
  ['#808080', 'white'], ['#7F7F7F', 'black'], ['#FF3355', 'red'], ['#FF4D88', 'pink'], ['#993300', 'brown'],
  ['#CC3300', 'orange'], ['#E9DCC3', 'white'], ['#F7E7B5', 'yellow'], ['#FF00FF', 'purple'], ['#B380FF', 'pink'],
  ['#b4213a', 'red'], ['#fff', null], ['B4213A', null], ['', null],
])('maps the colour %s to the cover colour %s', (colour, name) => expect(coverColorName(colour)).toBe(name))

const [width, height] = [40, 60]
/**
 * Builds the RGBA bytes row by row, the order in which `dominantColor` reads them.
 */
const picture = (paint: (x: number, y: number) => number[]) =>
  Array.from({ length: width * height }, (_, at) => paint(at % width, Math.floor(at / width))).flat()

const red = [200, 16, 32, 255]
const blue = [0, 0, 255, 255]

test.each<[string, number[], string | null, number?]>([
  ['is the mean of the most common similar pixels', picture(x => x % 4 === 0 ? blue : x % 2 ? red : [202, 18, 34, 255]), '#C91121'],
  ['ignores the margins', picture((x, y) => x < 2 || x > 37 || y < 3 || y > 56 ? blue : x < 20 ? red : [x * 6, y * 4, 0, 255]), '#C81020'],
  ['ignores the margins at the top and left', picture((x, y) => x < 2 || y < 3 ? red : [16, 32, 64, 255]), '#102040'],
  ['is the left one of two equally common colours', picture(x => x < 20 ? blue : red), '#0000FF'],
  ['is the upper one of two equally common colours', picture((_, y) => y < 30 ? blue : [0, 255, 0, 255]), '#0000FF'],
  ['is null if every pixel is more than half transparent', picture(() => [9, 9, 9, 127]), null],
  ['ignores slightly transparent pixels if only opaque ones count', picture((x, y) => x === 20 && y === 30 ? blue : [9, 9, 9, 254]), '#0000FF', 255],
  ['is null for an invisible picture', picture(() => [9, 9, 9, 0]), null],
])('the main colour of a picture %s', (_, pixels, colour, leastAlpha) => {
  expect(dominantColor(pixels, width, height, leastAlpha)).toBe(colour)
})
