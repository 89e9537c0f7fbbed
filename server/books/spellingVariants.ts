import { articlePattern, numberSpellingLists, volumePattern } from './titleWords'

// Helps search to find titles that readers write differently: 50 shades, 3 musketeers, mocking bird.

export const numberSpellings = (word: string): string[] =>
  numberSpellingLists.find(spellings => spellings.includes(word)) ?? [word]

const linkWords = 'and|und|en|et|y|e|i|by|van|von|par|por|przez'
const fillers = new RegExp([
  `(?<=\\s)(${articlePattern}|${linkWords})\\s`, '(?<=\\s)d[\'’]', `^(${articlePattern})\\s(?=\\S+\\s)`,
  // Brackets are only removed after a word. Otherwise they may be the whole text.
  '(?<=[\\p{L}\\d]\\S*)\\s\\([^()]*\\)$',
].join('|'), 'giu')

/** Removes words that readers add: Notes from the Underground, Eleanor and Park, Emma by Austen (Paperback). */
export const withoutFillers = (text: string) => text.replace(fillers, '')

/** Removes an article that the title may lack: "Der Drachenläufer" is called "Drachenläufer". */
export const withoutArticle = (text: string) => text.replace(new RegExp(`^(${articlePattern}) `), '')

/** A short word before an apostrophe, as in "l’Expanse". Search needs at least three letters to find the next word. */
const elidedWord = '(?<![^\\s(])(l|d|un|qu|(de|a|da|ne|su)ll)[\'’](?=[^\\s\'’]{3})'

/** Removes short words before an apostrophe: "L’Expanse" becomes "Expanse". */
export const withoutElided = (text: string) => text.replace(new RegExp(elidedWord, 'gi'), '')

const smallWords = `${articlePattern}|of|from|that|those|van|dat|von|vom|dem|des|du|ceux|celui|celles?|del|do|da|dos|ten|ta|to|te|z|ze`
const leadingFillers = new RegExp(`^((${smallWords})\\s+|${elidedWord})+(?!(${smallWords})$)(?=\\S)`, 'i')

/** Removes small words before what may be the name of a series: El de Harry Potter, the Narnia, ceux de Bridgerton. */
export const withoutLeadingFillers = (text: string) => text.trim().replace(leadingFillers, '')

const seriesVolume = new RegExp(`^(.+?)( (${volumePattern}))?( \\d{1,2}| series?| reihe| trilog(y|ie|ia)| saga)$`)

/** Returns the series from texts such as "harry potter 4", "harry potter band 4" and "hunger games trilogy". */
export const seriesIn = (text: string): string | undefined => seriesVolume.exec(text)?.[1]

/** Longer texts get no variants with joined words. A pasted page would have hundreds and block the database. */
const maxJoinableWords = 12

/**
 * Returns other ways to write a text: without filler words, with numbers in digits or words, and with two neighbouring
 * words joined. Each variant is a list of words, and each word a list of its spellings.
 */
export function spellingVariants(text: string, textWithoutFillers: string): string[][][] {
  const words = text.split(' ')
  const mayJoinWords = words.length <= maxJoinableWords
  const secondWordsOfPairs = mayJoinWords ? words.slice(1) : []
  const variantsWithJoinedPair = secondWordsOfPairs.map((secondWord, index) =>
    [...words.slice(0, index), `${words[index]}${secondWord}`, ...words.slice(index + 2)])
  const variants = [words, textWithoutFillers.split(' '), ...variantsWithJoinedPair]
  return variants.map(variant => variant.map(numberSpellings)).filter(variant => variant.join(' ') !== text)
}
