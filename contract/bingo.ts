const side = [0, 1, 2, 3, 4]

/** The rows, columns and diagonals of a bingo card. Squares are numbered from 0, row by row. */
const lines = [
  ...side.map(row => side.map(column => 5 * row + column)),
  ...side.map(column => side.map(row => 5 * row + column)),
  side.map(step => 6 * step),
  side.map(step => 4 * step + 4),
]

/** Returns the number of full lines, and the squares in them. */
export function bingoLines(done: readonly boolean[]): { lines: number, cells: ReadonlySet<number> } {
  const full = lines.filter(line => line.every(square => done[square]))
  return { lines: full.length, cells: new Set(full.flat()) }
}

/** Whether each of the 25 squares is done. */
export const bingoDoneMask = (slots: readonly { key: string, source: string }[]): boolean[] =>
  Array.from({ length: 25 }, (_, square) => slots.some(({ key, source }) => key === String(square) && source !== ''))
