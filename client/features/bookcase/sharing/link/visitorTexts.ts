/*
 * Turns the shelves of a share link into translated sentences for its owner, one for what is shown
 * and one for what is hidden.
 */
import type { Locale } from '@contract/keys'
import type { ShelfShareLink } from '@contract/records'
import { shelfLabel } from '@/components/bookcase/visit/useSharedCase'
import type { useTranslate } from '@/i18n'
import { joinNames } from '@/utils/texts/joinNames'

type Translate = ReturnType<typeof useTranslate>['t']

/** Names the shelves that the link shows, or returns null if there are none. */
export function visibleShelvesText({ shown }: ShelfShareLink, t: Translate, locale: Locale): string | null {
  if (!shown.length) return null
  return t('sharecase.link.shown', { list: joinNames(shown.map(shelf => shelfLabel(shelf, t)), locale) })
}

export function hiddenShelvesText({ hidden, privateBooks }: ShelfShareLink, t: Translate, locale: Locale): string {
  const names = hidden.map(shelf => shelfLabel(shelf, t))
  // All private books share one entry in the list, whose text depends on their number.
  if (privateBooks) names.push(t('sharecase.link.privateBooks', privateBooks))
  if (!names.length) return t('sharecase.link.nothingHidden')
  // Counts books, not entries of `names`: 3 private books make one entry, but need the plural
  // sentence.
  const isOne = hidden.length + privateBooks === 1
  return t(isOne ? 'sharecase.link.hiddenOne' : 'sharecase.link.hidden', { list: joinNames(names, locale) })
}
