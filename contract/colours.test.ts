import { expect, test } from 'vitest'
import { coverColorName, coverColors, dominantColor, fnv1a32 } from './colours'

test('hashes as published', () => {
  expect(fnv1a32('')).toBe(2166136261)
  expect(fnv1a32('a')).toBe(0xE40C292C)
})

test.each([
  ...coverColors.map(({ key, hex }): [string, string] => [hex, key]),
  ['#F4E1D8', 'pink'], ['#E9DCC3', 'white'], ['#24312C', 'green'], ['#CFD8CF', 'green'], ['#C9B27C', 'brown'],
  ['#F9D1AD', 'orange'], ['#4E1218', 'red'], ['#3D4A58', 'blue'],
  ['#808080', 'white'], ['#7F7F7F', 'black'], ['#FF3355', 'red'], ['#FF4D88', 'pink'], ['#993300', 'brown'],
  ['#CC3300', 'orange'], ['#E9DCC3', 'white'], ['#F7E7B5', 'yellow'], ['#FF00FF', 'purple'], ['#B380FF', 'pink'],
  ['#b4213a', 'red'], ['#fff', null], ['B4213A', null], ['', null],
])('%s counts as %s', (colour, name) => expect(coverColorName(colour)).toBe(name))

test('the fullest colour of a picture wins, its margin and clear pixels left out', () => {
  const [width, height] = [40, 60]
  const picture = (paint: (x: number, y: number) => number[]) =>
    Array.from({ length: width * height }, (_, i) => paint(i % width, Math.floor(i / width))).flat()

  expect(dominantColor(picture((x, y) => x < 2 || y < 3 ? [255, 0, 0, 255] : [16, 32, 64, 255]), width, height)).toBe('#102040')
  expect(dominantColor(picture((_, y) => y < 30 ? [0, 0, 255, 255] : [0, 255, 0, 255]), width, height)).toBe('#0000FF')
  expect(dominantColor(picture(() => [9, 9, 9, 127]), width, height)).toBeNull()
})
