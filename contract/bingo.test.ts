/*
 * Checks the path from the stored squares of a bingo card to its full lines: the mask marks the
 * done squares, and the lines are counted from it.
 */
import { expect, test } from 'vitest'
import { bingoDoneMask, bingoLines } from './bingo'

const all = Array.from({ length: 25 }, (_, square) => square)

// Squares 3 to 7 are consecutive but lie in two rows. The diagonals share square 12, so they have
// nine cells.
test.each([
  ['no done squares', [], 0, []],
  ['only the centre', [12], 0, []],
  ['a row', [5, 6, 7, 8, 9], 1, [5, 6, 7, 8, 9]],
  ['five squares across an edge', [3, 4, 5, 6, 7], 0, []],
  ['two rows and a square', [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 20], 2, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
  ['both diagonals', [0, 6, 12, 18, 24, 4, 8, 16, 20], 2, [0, 6, 12, 18, 24, 4, 8, 16, 20]],
  ['all squares', all, 12, all],
  ['squares that no card has', [-1, 25, 26, 27, 28, 29], 0, []],
])('finds the full lines of a card with %s', (_, squares, lines, cells) => {
  // Square 13 with an empty source must not count by itself.
  const full = bingoLines(bingoDoneMask([
    ...squares.map(square => ({ key: String(square), source: 'auto' })), { key: '13', source: '' },
  ]))
  expect([full.lines, full.cells]).toEqual([lines, new Set(cells)])
})
