import { articlePattern, numberSpellingLists, volumePattern } from './titleWords'

// Titles as people type them in their own way: 50 shades, 3 musketeers, mocking bird. All as `search_key` writes them.

export const numberSpellings = (word: string): string[] =>
  numberSpellingLists.find(spellings => spellings.includes(word)) ?? [word]

const linkWords = 'and|und|en|et|y|e|i|by|van|von|par|por|przez'
const fillers = new RegExp([
  `(?<=\\s)(${articlePattern}|${linkWords})\\s`, '(?<=\\s)d[\'’]', `^(${articlePattern})\\s(?=\\S+\\s)`,
  // A bracket is all that there is when no word stands before it.
  '(?<=[\\p{L}\\d]\\S*)\\s\\([^()]*\\)$',
].join('|'), 'giu')

/** Without what readers add to a title: Notes from the Underground, Eleanor and Park, Emma by Austen (Paperback). */
export const withoutFillers = (text: string) => text.replace(fillers, '')

/** Der Drachenläufer is called Drachenläufer. */
export const withoutArticle = (text: string) => text.replace(new RegExp(`^(${articlePattern}) `), '')

/** Of shorter words than these search doesn't know that they are some: l’or. */
const elidedWord = '(?<![^\\s(])(l|d|un|qu|(de|a|da|ne|su)ll)[\'’](?=[^\\s\'’]{3})'

/** The Expanse is L’Expanse to others, and Joan of Arc is Jeanne d’Arc. */
export const withoutElided = (text: string) => text.replace(new RegExp(elidedWord, 'gi'), '')

const smallWords = `${articlePattern}|of|from|that|those|van|dat|von|vom|dem|des|du|ceux|celui|celles?|del|do|da|dos|ten|ta|to|te|z|ze`
const leadingFillers = new RegExp(`^((${smallWords})\\s+|${elidedWord})+(?!(${smallWords})$)(?=\\S)`, 'i')

/** El de Harry Potter, the Narnia, ceux de Bridgerton, l’Expanse: what is left may be the name of a series. */
export const withoutLeadingFillers = (text: string) => text.trim().replace(leadingFillers, '')

const seriesVolume = new RegExp(`^(.+?)( (${volumePattern}))?( \\d{1,2}| series?| reihe| trilog(y|ie|ia)| saga)$`)

/** The series of which a text names a volume, or all: Harry Potter 4, Harry Potter Band 4, Hunger Games trilogy. */
export const seriesIn = (text: string): string | undefined => seriesVolume.exec(text)?.[1]

/** A pasted page would have hundreds of ways, and hold up everybody while the database goes through them. */
const maxJoinableWords = 12

/**
 * Other ways to write a text, each a list of words with the forms that one may have: without some words (`bare`),
 * numbers in digits or words, and two neighbours as one word. The text itself is none of them.
 */
export function spellingVariants(text: string, bare: string): string[][][] {
  const words = text.split(' ')
  const secondWords = words.length > maxJoinableWords ? [] : words.slice(1)
  const withJoinedPair = secondWords.map((second, index) =>
    [...words.slice(0, index), `${words[index]}${second}`, ...words.slice(index + 2)])
  const variants = [words, bare.split(' '), ...withJoinedPair].map(variant => variant.map(numberSpellings))
  return variants.filter(variant => variant.join(' ') !== text)
}
