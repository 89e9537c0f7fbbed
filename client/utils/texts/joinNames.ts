import type { Locale } from '@contract/keys'
import { isolateBidi } from './isolateBidi'

/**
 * Several names as a part of a sentence: Ana, Bo and Cleo. The word before the last one depends on the language
 * and, in Spanish, on the name that follows it.
 */
export function joinNames(
  names: readonly string[], locale: Locale, type: 'conjunction' | 'disjunction' = 'conjunction',
): string {
  // American English would put a comma before "and".
  return new Intl.ListFormat(locale === 'en' ? 'en-GB' : locale, { type }).format(names.map(isolateBidi))
}
