/** Cached formats, since creating one is slow. */
const formats = new Map<string, Intl.NumberFormat>()

/**
 * Formats a number for a language: 1,234.5 or 1.234,5. By default, Spanish groups digits only from 10.000 on, but the
 * texts around these numbers use 1.000.
 */
export function formatNumber(value: number, locale: string, options: Intl.NumberFormatOptions = {}): string {
  const key = locale + JSON.stringify(options)
  const format = formats.get(key)
    ?? new Intl.NumberFormat(locale, { useGrouping: locale === 'es' ? 'always' : 'auto', ...options })
  formats.set(key, format)
  return format.format(value)
}

export const formatCount = (count: number, locale: string) => formatNumber(count, locale)

/** Always shows one decimal, such as 4.0, so that figures are easy to compare. */
export const formatOneDecimal = (value: number, locale: string) =>
  formatNumber(value, locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/** Shows a decimal only if needed: 4 or 4.5. */
export const formatUpToOneDecimal = (value: number, locale: string) =>
  formatNumber(value, locale, { maximumFractionDigits: 1 })

/** Formats a percentage: 40% or 40 %, depending on the language. */
export const formatPercent = (percent: number, locale: string) =>
  formatNumber(percent / 100, locale, { style: 'percent' })

/** Parses a typed number, which may have a point, comma or space between thousands. */
export const parseTypedNumber = (text: string) => Number(text.replace(/(\d)[.,\s’'](?=\d{3}(?!\d))/g, '$1'))
