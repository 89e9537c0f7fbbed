import { locales, type Locale } from './keys.ts'

/** The first language of a device that Ruvo speaks, of tags like `de-AT`, best first. */
export function deviceLocale(languages: readonly string[]): Locale | undefined {
  const spoken = languages.map(tag => tag.trim().toLowerCase().replace(/[-;].*/, ''))
  return spoken.flatMap(code => locales.filter(locale => locale === code))[0]
}
