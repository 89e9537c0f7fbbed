import { charactersOf } from '@contract/characters'

/** Returns the initials of the first and last word of a name. */
export function firstAndLastInitial(name: string): string {
  const words = name.split(/\s+/).filter(Boolean)
  const outerWords = words.length > 2 ? [words[0], words.at(-1)] : words
  return outerWords.map(word => charactersOf(word ?? '')[0]?.toLocaleUpperCase() ?? '').join('')
}
