import type { Locale } from '@contract/keys'
import { isolateBidi } from './isolateBidi'

/**
 * Joins names for a sentence: "Ana, Bo and Cleo". The word before the last name depends on the language and, in
 * Spanish, on that name.
 */
export function joinNames(
  names: readonly string[], locale: Locale, type: 'conjunction' | 'disjunction' = 'conjunction',
): string {
  // American English would add a comma before "and".
  return new Intl.ListFormat(locale === 'en' ? 'en-GB' : locale, { type }).format(names.map(isolateBidi))
}
