import type { Locale } from '@contract/keys'

export const capitalizeFirst = (text: string, locale: string): string =>
  text.charAt(0).toLocaleUpperCase(locale) + text.slice(1)

/** Converts only the first letter to lower case, for a text that continues a sentence. */
export const lowercaseFirst = (text: string, locale: string): string =>
  text.charAt(0).toLocaleLowerCase(locale) + text.slice(1)

/** Converts a noun, such as a genre, for use inside a sentence. German nouns keep their capital. */
export const nounInSentence = (noun: string, locale: Locale): string =>
  locale === 'de' ? noun : noun.toLocaleLowerCase(locale)
