const dateColumns = ['date read', 'date added', 'last date read', 'dates read']

/** A date that a spreadsheet has reformatted: 14.08.2023, 14-8-2023, 8/14/23 */
const spreadsheetDate = /^(\d{1,2})([./-])(\d{1,2})\2(\d{2}|\d{4})$/
const exportedDate = /\d{4}([-/])\d\d?\1\d/

/**
 * Returns the lines with all dates in their original format: 2023/08/14. Whether 3/8 is in March or August depends on
 * the other dates. If they don't show it, the date stays as it is. Returns null if no date of a column can be read.
 */
export function restoreDates(columns: string[], lines: string[][]): string[][] | null {
  const dateIndexes = columns.flatMap((name, index) => dateColumns.includes(name) ? [index] : [])
  const spreadsheetDates = lines.flatMap(line => dateIndexes.flatMap(index => {
    const [, first, , second] = spreadsheetDate.exec(line[index]?.trim() ?? '') ?? []
    return first && second ? [{ first: Number(first), second: Number(second) }] : []
  }))
  const hasDayFirst = spreadsheetDates.some(({ first }) => first > 12)
  const hasMonthFirst = spreadsheetDates.some(({ second }) => second > 12)

  function restoreDate(text: string): string {
    const [, first = '', separator, second = '', year = ''] = spreadsheetDate.exec(text.trim()) ?? []
    if (!separator) return text
    const isDayFirst = Number(first) > 12 || separator === '.' || (hasDayFirst && !hasMonthFirst)
    const isMonthFirst = Number(second) > 12 || (hasMonthFirst && !hasDayFirst)
    const isAmbiguous = isDayFirst === isMonthFirst && first !== second
    if (isAmbiguous) return text
    const [month, day] = isDayFirst ? [second, first] : [first, second]
    const fullYear = year.padStart(4, Number(year) < 70 ? '20' : '19')
    return [fullYear, month.padStart(2, '0'), day.padStart(2, '0')].join('/')
  }

  const restoredLines = lines.map(line =>
    line.map((text, index) => dateIndexes.includes(index) ? restoreDate(text) : text))
  const isReadable = (index: number) => {
    const dates = restoredLines.flatMap(line => line[index]?.trim() || [])
    return !dates.length || dates.some(text => exportedDate.test(text))
  }
  return dateIndexes.every(isReadable) ? restoredLines : null
}
