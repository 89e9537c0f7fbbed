/*
 * Checks where the stamp card lands in each picture format, with four to six weeks and with or
 * without statistics, and how many week rows a month takes. Each layout is condensed into one
 * string, so a failing case shows all its numbers together.
 */
import { expect, test } from 'vitest'
import type { ShareFormat } from '@/components/share/engine/formats'
import { stampCardLayout, weekRowCount } from './stampCardLayout'

const tenth = (n: number) => Math.round(n * 10) / 10

test.for<[ShareFormat, number, boolean, string]>([
  ['story', 4, true, '2.6145: 72, 498, 936 × 868, 1406'],
  ['story', 4, false, '2.6145: 72, 578, 936 × 868'],
  ['story', 5, true, '2.6145: 72, 437.9, 936 × 988.3, 1466.1'],
  ['story', 5, false, '2.6145: 72, 517.9, 936 × 988.3'],
  ['story', 6, true, '2.6145: 72, 377.7, 936 × 1108.6, 1526.3'],
  ['story', 6, false, '2.6145: 72, 457.7, 936 × 1108.6'],
  ['post', 4, true, '2.6145: 72, 217, 936 × 868, 1125'],
  ['post', 4, false, '2.6145: 72, 297, 936 × 868'],
  ['post', 5, true, '2.5556: 82.6, 168, 914.9 × 966, 1174'],
  ['post', 5, false, '2.6145: 72, 236.9, 936 × 988.3'],
  ['post', 6, true, '2.2783: 132.2, 168, 815.6 × 966, 1174'],
  ['post', 6, false, '2.6145: 72, 176.7, 936 × 1108.6'],
  ['square', 4, true, '2.0964: 164.7, 168, 750.5 × 696, 904'],
  ['square', 4, false, '2.5783: 78.5, 168, 923 × 856'],
  ['square', 5, true, '1.8413: 210.4, 168, 659.2 × 696, 904'],
  ['square', 5, false, '2.2646: 134.6, 168, 810.7 × 856'],
  ['square', 6, true, '1.6415: 246.2, 168, 587.7 × 696, 904'],
  ['square', 6, false, '2.0189: 178.6, 168, 722.8 × 856'],
])('an image in the %s format places a stamp card with %i weeks correctly (with statistics: %s)', ([format, weeks, showStats, places]) => {
  // The string reads "scale: x, y, width × height, top of the statistics". For a square with five
  // weeks and statistics, the height is the limit: 1080 - 168 - 56 - 160 = 696, and 696 / 378 =
  // 1.8413. Where the width is the limit, the scale is 936 / 358 = 2.6145.
  const { scale, card, stats } = stampCardLayout(format, weeks, showStats)
  const placesWithoutStats = `${Math.round(scale * 1e4) / 1e4}: ${tenth(card.x)}, ${tenth(card.y)}, ${tenth(card.w)} × ${tenth(card.h)}`
  expect(stats ? `${placesWithoutStats}, ${tenth(stats.y)}` : placesWithoutStats).toBe(places)
})

// Weeks start on Monday: February 2021 fills exactly four, while March 2025 starts on a Saturday,
// so 5 + 31 cells need six.
test.for([['2021-02', 4], ['2025-03', 6], ['2026-12', 5]] as const)('the stamp card of %s has %i weeks', ([month, weeks]) => {
  expect(weekRowCount(month)).toBe(weeks)
})
