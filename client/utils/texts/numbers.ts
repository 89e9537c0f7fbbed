/** Making one takes far longer than writing a number with it. */
const formats = new Map<string, Intl.NumberFormat>()

/**
 * A number as its language writes it: 1,234.5 or 1.234,5. By itself Spanish begins to group with ten thousand, but the
 * texts around these numbers write 1.000.
 */
export function formatNumber(value: number, locale: string, options: Intl.NumberFormatOptions = {}): string {
  const key = locale + JSON.stringify(options)
  const format = formats.get(key)
    ?? new Intl.NumberFormat(locale, { useGrouping: locale === 'es' ? 'always' : 'auto', ...options })
  formats.set(key, format)
  return format.format(value)
}

export const formatCount = (count: number, locale: string) => formatNumber(count, locale)

/** 4 is 4.0, so that figures can be compared at a glance. */
export const formatOneDecimal = (value: number, locale: string) =>
  formatNumber(value, locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/** 4 is 4, and four and a half 4.5. */
export const formatUpToOneDecimal = (value: number, locale: string) =>
  formatNumber(value, locale, { maximumFractionDigits: 1 })

/** 40 is 40% or 40 %. */
export const formatPercent = (percent: number, locale: string) =>
  formatNumber(percent / 100, locale, { style: 'percent' })

/** A number as readers type it: between groups of three digits, a thousand may have a point, a comma or a space. */
export const parseTypedNumber = (text: string) => Number(text.replace(/(\d)[.,\s’'](?=\d{3}(?!\d))/g, '$1'))
