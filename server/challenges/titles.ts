import { locales, seasons, type Locale, type Season } from '@contract/keys'

const articles: Record<Locale, string[]> = {
  en: ['the', 'a', 'an'], nl: ['de', 'het', 'een'], de: ['der', 'die', 'das'], fr: ['le', 'la', 'les'], es: ['el', 'la'],
  pt: [], pl: [],
}
/** For those who read in the language: to others they are words, such as the Portuguese O. */
const moreArticles: Partial<Record<Locale, string[]>> = {
  de: ['ein', 'eine'], fr: ['un', 'une'], es: ['un', 'una'], pt: ['o', 'os', 'as', 'um', 'uma'],
}

/** In any of the seven languages. */
export const allArticles = [articles, moreArticles].flatMap(each => Object.values(each)).flat()

/** Without an article at its beginning. Of a title whose language isn't known (an empty list), one of any. */
function withoutArticle(title: string, languages: readonly string[], locale: Locale | null): string {
  const [beginning, word = ''] = /^(\S+)\s+(?=\S)/.exec(title) ?? []
  const first = word.toLowerCase()
  const isArticle = locales.some(each => {
    if (languages.length && !languages.includes(each)) return false
    return articles[each].includes(first) || (each === locale && moreArticles[each]?.includes(first))
  })
  return beginning && isArticle ? title.slice(beginning.length) : title
}

/** Letters whose stroke or join is no accent that could be taken off. */
const plainLetters: Record<string, string> = { Ł: 'L', Ø: 'O', Đ: 'D', Æ: 'A', Œ: 'O' }

interface Sorting {
  /** The languages in which the work has this title, as far as anybody knows. */
  languages?: readonly string[]
  skipArticles: boolean
  /** Of the reader. */
  locale: Locale | null
}

/** The letter A to Z under which a title stands in the alphabet; empty when it begins with something else. */
export function titleLetter(title: string, { languages = [], skipArticles, locale }: Sorting): string {
  const opened = title.replace(/^[^\p{L}\p{N}]+/u, '')
  const rest = skipArticles ? withoutArticle(opened, languages, locale) : opened
  const first = rest.replace(/^[^\p{L}\p{N}]+/u, '').normalize('NFD').charAt(0).toUpperCase()
  const letter = plainLetters[first] ?? first
  return /^[A-Z]$/.test(letter) ? letter : ''
}

export const seasonWords: Record<Season, string[]> = {
  winter: ['winter', 'hiver', 'invierno', 'inverno', 'zima'],
  spring: ['spring', 'lente', 'frühling', 'printemps', 'primavera', 'wiosna'],
  summer: ['summer', 'zomer', 'sommer', 'été', 'verano', 'verão', 'lato'],
  autumn: ['autumn', 'fall', 'herfst', 'herbst', 'automne', 'otoño', 'outono', 'jesień'],
}

export const wholeWords = (words: readonly string[]) => new RegExp(`(?<!\\p{L})(${words.join('|')})(?!\\p{L})`, 'iu')

const seasonPatterns = seasons.map(season => [season, wholeWords(seasonWords[season])] as const)
const anySeason = wholeWords(Object.values(seasonWords).flat())

/** The seasons that a text names as whole words, in any of the seven languages. */
export function seasonsNamed(text: string): Season[] {
  const composed = text.normalize('NFC')
  if (!anySeason.test(composed)) return []
  return seasonPatterns.filter(([, pattern]) => pattern.test(composed)).map(([season]) => season)
}
