/*
 * Counts shelves whose level differs from the bookcase, adds the private books, and joins the
 * counts that aren't zero into one text.
 */
import type { ShelfPrivacy } from '@contract/records'
import { isForOthers } from '@contract/visibility'
import type { useTranslate } from '@/i18n'

/** Sums up how many shelves and books have another visibility than the bookcase. */
export function shelvesSummary(
  { default: bookcaseLevel, builtin, custom, privateBooks }: ShelfPrivacy, t: ReturnType<typeof useTranslate>['t'],
): string {
  // If the bookcase itself is for friends, shelves for friends drop out here and their count is 0.
  const differingLevels = [...builtin, ...custom].map(shelf => shelf.level).filter(level => level !== bookcaseLevel)
  const friendsOnlyCount = differingLevels.filter(level => level === 'friends').length
  // A shelf without a level isn't counted as private.
  const privateCount = differingLevels.filter(level => level && !isForOthers(level)).length
  const parts = [
    friendsOnlyCount && t('sharecase.privacy.sumFriends', friendsOnlyCount),
    privateCount && t('sharecase.privacy.sumPrivate', privateCount),
    privateBooks.count && t('sharecase.privacy.sumBooks', privateBooks.count),
  ]
  // A count of 0 stays 0 through `&&` and is filtered out here.
  return parts.filter(Boolean).join(', ') || t('sharecase.privacy.sumNone')
}
