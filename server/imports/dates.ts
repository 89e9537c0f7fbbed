const dateColumns = ['date read', 'date added', 'last date read', 'dates read']

/** A date that a spreadsheet has reformatted: 14.08.2023, 14-8-2023, 8/14/23 */
const spreadsheetDate = /^(\d{1,2})([./-])(\d{1,2})\2(\d{2}|\d{4})$/
const exportedDate = /\d{4}([-/])\d\d?\1\d/

/** Returns the lines with all dates in their original format: 2023/08/14. Null if no date of a column can be read. */
export function restoreDates(columns: string[], lines: string[][]): string[][] | null {
  const dateColumnIndexes = columns.flatMap((name, index) => dateColumns.includes(name) ? [index] : [])
  const dateOrder = findDateOrder(lines.flatMap(line => dateColumnIndexes.map(index => line[index] ?? '')))
  const restoredLines = lines.map(line =>
    line.map((text, index) => dateColumnIndexes.includes(index) ? restoreDate(text, dateOrder) : text))
  const isReadable = (columnIndex: number) => {
    const dates = restoredLines.flatMap(line => line[columnIndex]?.trim() || [])
    return !dates.length || dates.some(text => exportedDate.test(text))
  }
  return dateColumnIndexes.every(isReadable) ? restoredLines : null
}

const cannotBeMonth = (number?: string) => Number(number) > 12

/** Whether 3/8 is in March or August depends on dates such as 14/8, whose first or second number can't be a month. */
function findDateOrder(texts: string[]): 'dayFirst' | 'monthFirst' | 'unknown' {
  const dates = texts.map(text => spreadsheetDate.exec(text.trim()))
  const hasDayFirst = dates.some(date => cannotBeMonth(date?.[1]))
  const hasMonthFirst = dates.some(date => cannotBeMonth(date?.[3]))
  if (hasDayFirst === hasMonthFirst) return 'unknown'
  return hasDayFirst ? 'dayFirst' : 'monthFirst'
}

function restoreDate(text: string, orderInFile: ReturnType<typeof findDateOrder>): string {
  const [, first = '', separator, second = '', year = ''] = spreadsheetDate.exec(text.trim()) ?? []
  if (!separator) return text
  const isDayFirst = cannotBeMonth(first) || separator === '.' || orderInFile === 'dayFirst'
  const isMonthFirst = cannotBeMonth(second) || orderInFile === 'monthFirst'
  const isOrderUnknown = isDayFirst === isMonthFirst
  if (isOrderUnknown && first !== second) return text

  const [month, day] = isDayFirst ? [second, first] : [first, second]
  const century = Number(year) < 70 ? '20' : '19'
  const fullYear = year.length === 2 ? century + year : year
  return [fullYear, month.padStart(2, '0'), day.padStart(2, '0')].join('/')
}
