import { charactersOf } from '@contract/characters'
import type { AuthorBook } from '@contract/records'
import { formatNumber } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Status of an author's book in the reader's library. */
export function authorBookStatusText(
  { myStatus, myRating, myPercent }: Pick<AuthorBook, 'myStatus' | 'myRating' | 'myPercent'>,
  translate: TranslateText,
  locale: string,
): string {
  if (!myStatus) return translate('find.author.notInShelf', {})
  if (myStatus === 'reading') {
    return myPercent === null ? translate('search.status.reading', {}) : translate('find.author.reading', { n: myPercent })
  }
  if (myStatus === 'read' && myRating) return translate('find.author.readRated', { r: formatNumber(myRating, locale) })
  return translate(`find.author.${myStatus}`, {})
}

export const initialsOf = (name: string): string =>
  name.split(/\s+/).filter(Boolean).slice(0, 2).map(part => charactersOf(part)[0]).join('').toUpperCase()

const yearIn = (date: string | null) => date?.match(/\d{3,4}/)?.[0]

/** Years of birth and death, or an empty string if the year of birth is unknown. */
export function lifeYears(birthDate: string | null, deathDate: string | null): string {
  const born = yearIn(birthDate)
  return born ? `${born} – ${yearIn(deathDate) ?? ''}`.trim() : ''
}
