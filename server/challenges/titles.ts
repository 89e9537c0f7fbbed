import { locales, seasons, type Locale, type Season } from '@contract/keys'
import { seasonWords, wholeWordPattern } from '../books/seasonWords'
import { articles } from '../books/titleWords'

/** Where nobody knows the language of a title, only who reads in theirs takes them for articles: O Pioneers! */
const ambiguousArticles = ['ein', 'eine', 'un', 'une', 'una', 'o', 'os', 'as', 'um', 'uma']

/** Without an article of its language at its beginning; where that isn't known (an empty list), of any language. */
function withoutArticle(title: string, languages: readonly string[], locale: Locale | null): string {
  const [firstWordAndSpace, firstWord = ''] = /^(\S+)\s+(?=\S)/.exec(title) ?? []
  if (!firstWordAndSpace) return title
  const word = firstWord.toLowerCase()
  const isArticleIn = (language: Locale) => articles[language].includes(word)
    && (languages.length ? languages.includes(language) : language === locale || !ambiguousArticles.includes(word))
  return locales.some(isArticleIn) ? title.slice(firstWordAndSpace.length) : title
}

/** Letters whose stroke or join is no accent that could be taken off. */
const plainLetters: Record<string, string> = { Ł: 'L', Ø: 'O', Đ: 'D', Æ: 'A', Œ: 'O' }

const withoutLeadingPunctuation = (text: string) => text.replace(/^[^\p{L}\p{N}]+/u, '')

interface TitleOptions {
  /** The languages in which the work has this title, as far as anybody knows. */
  languages?: readonly string[]
  skipArticles: boolean
  /** Of the reader; counts only where the title's own isn't known. */
  locale: Locale | null
}

/** The letter A to Z under which a title stands in the alphabet; empty when it begins with something else. */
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
