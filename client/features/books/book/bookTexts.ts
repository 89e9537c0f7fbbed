import type { Locale } from '@contract/keys'
import type { BookDetail, Colour } from '@contract/records'
import { formatYear } from '@/utils/dates/dateTexts'
import { pickByHash } from '@/utils/social/avatarColors'
import { formatCount, formatOneDecimal } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

const pastels: Colour[] = ['#F4E1D8', '#E9DCC3', '#CFD8CF', '#F9D1AD', '#EFE2EA']

/** The colour of a book's page as long as the reader hasn't given the book one. */
export const titlePastel = (title: string): Colour => pickByHash(title, pastels)

/** The colour behind the head of a book. Of what the reader chose for a spine, it keeps words readable. */
export const pageColour = (title: string, coverColor: Colour | null = null): string =>
  coverColor ? `color-mix(in srgb, ${coverColor} 40%, #FFF)` : titlePastel(title)

/** Rating, pages and year, as far as they are known. */
export function bookMetaLine(
  { averageRating, pages, firstPublished }: Pick<BookDetail, 'averageRating' | 'pages' | 'firstPublished'>,
  translate: TranslateText,
  locale: Locale,
): string {
  return [
    averageRating && translate('book.meta', { rating: formatOneDecimal(averageRating, locale) }),
    pages && translate('book.pages', { n: formatCount(pages, locale) }),
    formatYear(firstPublished, locale),
  ].filter(Boolean).join(' · ')
}

/** Descriptions from outside bring their links, emphasis and sources along. */
export function cleanDescription(description: string | null): string {
  const [text = ''] = (description ?? '')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
    .replace(/[*_]/g, '')
    .split(/\r?\n(?=-{3}|\(\[source)/)
  return text.trim()
}
