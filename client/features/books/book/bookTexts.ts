import type { Locale } from '@contract/keys'
import type { BookDetail, Colour } from '@contract/records'
import { formatYear } from '@/utils/dates/dateTexts'
import { pickByHash } from '@/utils/social/avatarColors'
import { formatCount, formatOneDecimal } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

const pastels: Colour[] = ['#F4E1D8', '#E9DCC3', '#CFD8CF', '#F9D1AD', '#EFE2EA']

/** Colour of a book page if the reader hasn't chosen one. */
export const titlePastel = (title: string): Colour => pickByHash(title, pastels)

/** Colour behind the header of a book. The reader's own colour is lightened, so that text stays readable. */
export const pageColour = (title: string, coverColor: Colour | null = null): string =>
  coverColor ? `color-mix(in srgb, ${coverColor} 40%, #FFF)` : titlePastel(title)

/** Joins rating, pages and year, as far as they are known. */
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

/** Removes links, formatting and sources from the external catalogue's book descriptions. */
export function cleanDescription(description: string | null): string {
  const withoutLinks = (description ?? '').replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
  const withoutFormatting = withoutLinks.replace(/[*_]/g, '')
  const lineBreakBeforeSources = /\r?\n(?=-{3}|\(\[source)/
  const [text = ''] = withoutFormatting.split(lineBreakBeforeSources)
  return text.trim()
}
