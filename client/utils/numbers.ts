/** A whole number in the digit groups of a language: 1,000 or 1.000. */
export const formatCount = (count: number, locale: string): string => new Intl.NumberFormat(locale).format(count)

/** 4 is 4.0, so that ratings can be compared at a glance. */
export const oneDecimal = (rating: number, locale: string): string =>
  new Intl.NumberFormat(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 }).format(rating)
