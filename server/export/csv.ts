type Value = string | number | null | readonly string[]

/** Formats a line as in RFC 4180. An apostrophe keeps spreadsheets from running a text as a formula. */
function formatLine(values: readonly Value[]): string {
  return values.map(formatValue).join(',')
}

function formatValue(value: Value): string {
  if (value === null || typeof value === 'number') return String(value ?? '')
  const text = typeof value === 'string' ? value : value.join('; ')
  const isFormula = /^[=+\-@\t\r]/.test(text)
  const safeText = isFormula ? `'${text}` : text
  return /[",\r\n]/.test(safeText) ? `"${safeText.replaceAll('"', '""')}"` : safeText
}

/** Starts with a byte order mark, so that spreadsheets recognise the text as UTF-8. */
export function formatCsv<Row extends object>(columns: readonly (keyof Row & string)[], rows: readonly Row[]): string {
  const lines = [columns.join(','), ...rows.map(row => formatLine(columns.map(column => row[column] as Value)))]
  return `\uFEFF${lines.join('\r\n')}\r\n`
}
