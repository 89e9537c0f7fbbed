const indexes = [0, 1, 2, 3, 4]

/** The rows, columns and diagonals of a bingo card. Squares are numbered from 0, row by row. */
const lines = [
  ...indexes.map(row => indexes.map(column => 5 * row + column)),
  ...indexes.map(column => indexes.map(row => 5 * row + column)),
  indexes.map(row => 5 * row + row),
  indexes.map(row => 5 * row + 4 - row),
]

/** Returns the number of full lines, and the squares in them. */
export function bingoLines(done: readonly boolean[]): { lines: number, cells: ReadonlySet<number> } {
  const fullLines = lines.filter(line => line.every(square => done[square]))
  return { lines: fullLines.length, cells: new Set(fullLines.flat()) }
}

/** Whether each of the 25 squares is done. */
export const bingoDoneMask = (slots: readonly { key: string, source: string }[]): boolean[] =>
  Array.from({ length: 25 }, (_, square) => slots.some(({ key, source }) => key === String(square) && source !== ''))
