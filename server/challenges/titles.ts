import { locales, seasons, type Locale, type Season } from '@contract/keys'
import { seasonWords, wholeWordPattern } from '../books/seasonWords'
import { articles } from '../books/titleWords'

/**
 * Articles that can also be other words, like the O in "O Pioneers!". If a title's language is unknown, they are
 * skipped only if they are articles in the reader's language.
 */
const ambiguousArticles = ['ein', 'eine', 'un', 'une', 'una', 'o', 'os', 'as', 'um', 'uma']

/** Removes a leading article in one of these languages, or in any language if the list is empty (unknown). */
function withoutArticle(title: string, languages: readonly string[], locale: Locale | null): string {
  const [firstWordAndSpace, firstWord = ''] = /^(\S+)\s+(?=\S)/.exec(title) ?? []
  if (!firstWordAndSpace) return title
  const word = firstWord.toLowerCase()
  const languagesWithArticle = locales.filter(language => articles[language].includes(word))
  const isArticle = languages.length
    ? languagesWithArticle.some(language => languages.includes(language))
    : languagesWithArticle.some(language => language === locale || !ambiguousArticles.includes(word))
  return isArticle ? title.slice(firstWordAndSpace.length) : title
}

/** Letters that Unicode can't decompose into a plain letter and an accent. */
const plainLetters: Record<string, string> = { Ł: 'L', Ø: 'O', Đ: 'D', Æ: 'A', Œ: 'O' }

const withoutLeadingPunctuation = (text: string) => text.replace(/^[^\p{L}\p{N}]+/u, '')

interface TitleOptions {
  /** The languages in which the work has this title. Empty if unknown. */
  languages?: readonly string[]
  skipArticles: boolean
  /** The reader's language, which is used if that of the title is unknown. */
  locale: Locale | null
}

/** The letter from A to Z under which a title is sorted. Empty if the title begins with another character. */
export function titleLetter(title: string, { languages = [], skipArticles, locale }: TitleOptions): string {
  const trimmedTitle = withoutLeadingPunctuation(title)
  const sortedTitle = skipArticles ? withoutArticle(trimmedTitle, languages, locale) : trimmedTitle
  const firstCharacter = withoutLeadingPunctuation(sortedTitle).normalize('NFD').charAt(0).toUpperCase()
  const letter = plainLetters[firstCharacter] ?? firstCharacter
  return /^[A-Z]$/.test(letter) ? letter : ''
}

const seasonPatterns = seasons.map(season => [season, wholeWordPattern(seasonWords[season])] as const)
const anySeason = wholeWordPattern(Object.values(seasonWords).flat())

/** The seasons that a text names as whole words, in any of the seven languages. */
export function seasonsInText(text: string): Season[] {
  const composed = text.normalize('NFC')
  if (!anySeason.test(composed)) return []
  return seasonPatterns.filter(([, pattern]) => pattern.test(composed)).map(([season]) => season)
}
