const dateColumns = ['date read', 'date added', 'last date read', 'dates read']

/** As a spreadsheet writes it anew when it saves the file: 14.08.2023, 14-8-2023, 8/14/23 */
const rewritten = /^(\d{1,2})([./-])(\d{1,2})\2(\d{2}|\d{4})$/
/** As the services write it. */
const original = /\d{4}([-/])\d\d?\1\d/

/**
 * The lines of a file with all dates as its service writes them: 2023/08/14. Whether 3/8 is in March or in August, the
 * other dates of the file tell, else nothing does. Null when a column has dates and none of them can be read.
 */
export function restoreDates(columns: string[], lines: string[][]): string[][] | null {
  const places = columns.flatMap((name, at) => dateColumns.includes(name) ? [at] : [])
  const numbers = lines.flatMap(line => places.flatMap(at => {
    const [, first, , second] = rewritten.exec(line[at]?.trim() ?? '') ?? []
    return first && second ? [{ first: Number(first), second: Number(second) }] : []
  }))
  const hasDayFirst = numbers.some(({ first }) => first > 12)
  const hasMonthFirst = numbers.some(({ second }) => second > 12)

  function restore(text: string): string {
    const [, first = '', mark, second = '', year = ''] = rewritten.exec(text.trim()) ?? []
    if (!mark) return text
    const isDayFirst = Number(first) > 12 || mark === '.' || (hasDayFirst && !hasMonthFirst)
    const isMonthFirst = Number(second) > 12 || (hasMonthFirst && !hasDayFirst)
    if (isDayFirst === isMonthFirst && first !== second) return text
    const [month, day] = isDayFirst ? [second, first] : [first, second]
    return [year.padStart(4, Number(year) < 70 ? '20' : '19'), month.padStart(2, '0'), day.padStart(2, '0')].join('/')
  }

  const restored = lines.map(line => line.map((text, at) => places.includes(at) ? restore(text) : text))
  const isLegible = (at: number) => {
    const dates = restored.flatMap(line => line[at]?.trim() || [])
    return !dates.length || dates.some(text => original.test(text))
  }
  return places.every(isLegible) ? restored : null
}
