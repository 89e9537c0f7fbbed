import { charactersOf } from '@contract/characters'

/** Returns the initials of the first and last word of a name. */
export function firstAndLastInitial(name: string): string {
  const words = name.split(/\s+/).filter(Boolean)
  const [first, last] = [words[0], words.length > 1 ? words.at(-1) : undefined]
  return [first, last].map(word => charactersOf(word ?? '')[0]?.toLocaleUpperCase() ?? '').join('')
}
