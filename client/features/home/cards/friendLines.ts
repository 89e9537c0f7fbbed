import { daysBetween } from '@contract/days'
import type { FriendLine } from '@contract/records'
import { badgeFamilyTitle, badgeTitle } from '@/utils/badges/badgeTexts'
import { dayKey } from '@/utils/dates/days'
import { translateSeasonLabel, type TranslateText } from '@/utils/texts/textLabels'

/** Names a badge's family and the level reached, or only one of them if both have the same name. */
export function friendBadgeLabel(translate: TranslateText, badge: NonNullable<FriendLine['badge']>): string {
  const names = [badgeFamilyTitle(badge) ?? [], badgeTitle(badge)].flat()
    .map(label => translateSeasonLabel(translate, label))
  return [...new Set(names)].join(' · ')
}

/** Returns the age of a friend's news in calendar days. Yesterday evening is one day ago, even early in the morning. */
export function friendLineAge({ finishedOn, earnedAt }: FriendLine, now = new Date()): number {
  const day = finishedOn ?? dayKey(earnedAt ? new Date(earnedAt) : now)
  return Math.max(0, daysBetween(day, dayKey(now)))
}
