import { capitalizeFirst } from './capitals'

/** Two-letter codes for the three-letter codes of library catalogues. */
const twoLetterCodes: Record<string, string> = {
  eng: 'en', dut: 'nl', nld: 'nl', ger: 'de', deu: 'de', fre: 'fr', fra: 'fr', spa: 'es', por: 'pt', pol: 'pl', ita: 'it',
}

/** Returns the name of a language in the reader's language, or undefined if the code is invalid. */
export function languageName(code: string | null, locale: string): string | undefined {
  if (!code) return undefined
  try {
    // Ruvo uses European Portuguese, in which many languages have other names than in Brazil.
    const displayLocale = locale === 'pt' ? 'pt-PT' : locale
    const name = new Intl.DisplayNames(displayLocale, { type: 'language' }).of(twoLetterCodes[code] ?? code)
    return name && capitalizeFirst(name, locale)
  } catch {
    return undefined
  }
}
