import { capitalizeFirst } from './capitals'

/** Libraries name languages by three letters, some in two ways. */
const twoLetters: Record<string, string> = {
  eng: 'en', dut: 'nl', nld: 'nl', ger: 'de', deu: 'de', fre: 'fr', fra: 'fr', spa: 'es', por: 'pt', pol: 'pl', ita: 'it',
}

/** A language as the reader calls it. Nothing for a text that can't be a language. */
export function languageName(code: string | null, locale: string): string | undefined {
  if (!code) return undefined
  try {
    // Brazil has other names for many of them than Portugal, whose Portuguese Ruvo speaks.
    const name = new Intl.DisplayNames(locale === 'pt' ? 'pt-PT' : locale, { type: 'language' }).of(twoLetters[code] ?? code)
    return name && capitalizeFirst(name, locale)
  } catch {
    return undefined
  }
}
