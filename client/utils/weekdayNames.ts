/** The short names of the weekdays, Monday first. */
export function weekdayNames(locale: string): string[] {
  const format = new Intl.DateTimeFormat(locale, { weekday: 'short', timeZone: 'UTC' })
  const aMonday = Date.UTC(2024, 0, 1)
  return Array.from({ length: 7 }, (_, day) => format.format(aMonday + day * 86_400_000).replace(/\.$/, ''))
}
