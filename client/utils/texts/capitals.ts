import type { Locale } from '@contract/keys'

export const capitalizeFirst = (text: string, locale: string): string =>
  text.charAt(0).toLocaleUpperCase(locale) + text.slice(1)

/** The beginning of a text that goes on inside a sentence; whatever has a capital further on keeps it. */
export const lowercaseFirst = (text: string, locale: string): string =>
  text.charAt(0).toLocaleLowerCase(locale) + text.slice(1)

/** A name from a list, such as that of a genre, inside a sentence. German nouns keep their capital. */
export const nounInSentence = (noun: string, locale: Locale): string =>
  locale === 'de' ? noun : noun.toLocaleLowerCase(locale)
