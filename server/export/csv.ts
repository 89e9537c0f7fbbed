type Value = string | number | null | readonly string[]

/** One row as RFC 4180 has it; what a spreadsheet would run as a formula stays a text. */
function line(values: readonly Value[]): string {
  return values.map(cell).join(',')
}

function cell(value: Value): string {
  if (value === null || typeof value === 'number') return String(value ?? '')
  const text = typeof value === 'string' ? value : value.join('; ')
  const harmless = /^[=+\-@\t\r]/.test(text) ? `'${text}` : text
  return /[",\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless
}

/** With the byte order mark by which spreadsheets tell that it is UTF-8. */
export function csv<Row extends object>(columns: readonly (keyof Row & string)[], rows: readonly Row[]): string {
  const lines = [columns.join(','), ...rows.map(row => line(columns.map(column => row[column] as Value)))]
  return `\uFEFF${lines.join('\r\n')}\r\n`
}
