import { seasons, type Locale, type Season } from '@contract/keys'

const articles = ['the', 'a', 'an', 'de', 'het', 'een', 'der', 'die', 'das', 'le', 'la', 'les', 'el']
const moreArticles: Partial<Record<Locale, string[]>> = {
  de: ['ein', 'eine'], fr: ['un', 'une'], es: ['un', 'una'], pt: ['o', 'os', 'as', 'um', 'uma'],
}

/** Letters whose stroke or join is no accent that could be taken off. */
const plainLetters: Record<string, string> = { Ł: 'L', Ø: 'O', Đ: 'D', Æ: 'A', Œ: 'O' }

/** The letter A to Z under which a title stands in the alphabet; empty when it begins with something else. */
export function titleLetter(title: string, skipArticles: boolean, locale: Locale | null): string {
  const skipped = [...articles, ...(locale && moreArticles[locale]) ?? []].join('|')
  const rest = skipArticles ? title.replace(new RegExp(`^(${skipped})\\s+(?=\\S)`, 'i'), '') : title
  const first = rest.trimStart().normalize('NFD').charAt(0).toUpperCase()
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

/** The seasons that a text names as whole words, in any of the seven languages. */
export function seasonsNamed(text: string): Season[] {
  const composed = text.normalize('NFC')
  return seasonPatterns.filter(([, pattern]) => pattern.test(composed)).map(([season]) => season)
}
