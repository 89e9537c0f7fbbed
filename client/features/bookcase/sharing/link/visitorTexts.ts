import type { Locale } from '@contract/keys'
import type { ShelfShareLink } from '@contract/records'
import type { useTranslate } from '@/i18n'
import { joinNames } from '@/utils/texts/joinNames'
import { formatCount } from '@/utils/texts/numbers'
import { shelfLabel } from '../../case/useSharedCase'

type Translate = ReturnType<typeof useTranslate>['t']

/** 31 books on 4 shelves. */
export function caseSummary({ books, shelves }: { books: number, shelves: number }, t: Translate, locale: Locale) {
  return t('sharecase.summary', {
    books: t('sharecase.books', { n: formatCount(books, locale) }, books),
    shelves: t('sharecase.shelfCount', { n: shelves }, shelves),
  })
}

/** What the link shows to everybody; null when that is nothing. */
export function shownText({ shown }: ShelfShareLink, t: Translate, locale: Locale): string | null {
  if (!shown.length) return null
  return t('sharecase.link.shown', { list: joinNames(shown.map(shelf => shelfLabel(shelf, t)), locale) })
}

export function hiddenText({ hidden, privateBooks }: ShelfShareLink, t: Translate, locale: Locale): string {
  const names = hidden.map(shelf => shelfLabel(shelf, t))
  if (privateBooks) names.push(t('sharecase.link.privateBooks', privateBooks))
  if (!names.length) return t('sharecase.link.nothingHidden')
  const isOne = hidden.length + privateBooks === 1
  return t(isOne ? 'sharecase.link.hiddenOne' : 'sharecase.link.hidden', { list: joinNames(names, locale) })
}
