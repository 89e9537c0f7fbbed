import type { ShelfPrivacy } from '@contract/records'
import { isForOthers } from '@contract/visibility'
import type { useTranslate } from '@/i18n'

/** Sums up how many shelves and books have another visibility than the bookcase. */
export function shelvesSummary(
  { default: bookcaseLevel, builtin, custom, privateBooks }: ShelfPrivacy, t: ReturnType<typeof useTranslate>['t'],
): string {
  const differingLevels = [...builtin, ...custom].map(shelf => shelf.level).filter(level => level !== bookcaseLevel)
  const forFriends = differingLevels.filter(level => level === 'friends').length
  const forNobody = differingLevels.filter(level => level && !isForOthers(level)).length
  const parts = [
    forFriends && t('sharecase.privacy.sumFriends', forFriends),
    forNobody && t('sharecase.privacy.sumPrivate', forNobody),
    privateBooks.count && t('sharecase.privacy.sumBooks', privateBooks.count),
  ]
  return parts.filter(Boolean).join(', ') || t('sharecase.privacy.sumNone')
}
