/*
 * Translates the two counts first, then inserts them into a translated sentence; only the number
 * of books is formatted for the locale.
 */
import type { Locale } from '@contract/keys'
import type { useTranslate } from '@/i18n'
import { formatCount } from '@/utils/texts/numbers'

/** Returns a summary such as "31 books on 4 shelves". */
export function caseSummary(
  { books, shelves }: { books: number, shelves: number }, t: ReturnType<typeof useTranslate>['t'], locale: Locale,
) {
  return t('sharecase.summary', {
    books: t('sharecase.books', { n: formatCount(books, locale) }, books),
    shelves: t('sharecase.shelfCount', { n: shelves }, shelves),
  })
}
