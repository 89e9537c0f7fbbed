import { daysBetween } from '@contract/days'
import type { FriendLine } from '@contract/records'
import { badgeFamilyTitle, badgeTitle } from '@/utils/badges/badgeTexts'
import { dayKey } from '@/utils/dates/days'
import { translateSeasonLabel, type TranslateText } from '@/utils/texts/textLabels'

/** The family of a badge with levels, and the level that was reached: once when both have the same name. */
export function friendBadgeLabel(translate: TranslateText, badge: NonNullable<FriendLine['badge']>): string {
  const names = [badgeFamilyTitle(badge) ?? [], badgeTitle(badge)].flat()
    .map(label => translateSeasonLabel(translate, label))
  return [...new Set(names)].join(' · ')
}

/** How many calendar days ago it was: yesterday evening is one, however few hours have passed. */
export function friendLineAge({ finishedOn, earnedAt }: FriendLine, now = new Date()): number {
  const day = finishedOn ?? dayKey(earnedAt ? new Date(earnedAt) : now)
  return Math.max(0, daysBetween(day, dayKey(now)))
}
