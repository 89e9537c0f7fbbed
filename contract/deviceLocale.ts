import { locales, type Locale } from './keys.ts'

/** Returns the first supported language among a device's language tags, such as `de-AT`. */
export function deviceLocale(languages: readonly string[]): Locale | undefined {
  const languageCodes = languages.map(tag => tag.trim().toLowerCase().replace(/[-;].*/, ''))
  return languageCodes.flatMap(code => locales.filter(locale => locale === code))[0]
}
