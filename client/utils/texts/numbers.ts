/**
 * A whole number in the digit groups of a language: 1,000 or 1.000. By itself Spanish begins with ten thousand, but the
 * texts around these numbers write 1.000.
 */
export const formatCount = (count: number, locale: string): string =>
  new Intl.NumberFormat(locale, { useGrouping: locale === 'es' ? 'always' : 'auto' }).format(count)

/** 4 is 4.0, so that ratings can be compared at a glance. */
export const oneDecimal = (rating: number, locale: string): string =>
  new Intl.NumberFormat(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 }).format(rating)

/** A number as readers type it: between groups of three digits, a thousand may have a point, a comma or a space. */
export const typedNumber = (text: string) => Number(text.replace(/(\d)[.,\s’'](?=\d{3}(?!\d))/g, '$1'))
