/*
 * Turns a badge into the texts shown for it. Shared helpers choose a label from the state of the
 * badge, and the functions here translate it and format dates and numbers. They read the locale at
 * each call, so a change of language is followed.
 */
import type { Achievement, Instant } from '@contract/records'
import { useTranslate } from '@/i18n'
import { badgeName, badgeStatus, badgeTitle } from '@/utils/badges/badgeTexts'
import { formatDate, formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey } from '@/utils/dates/days'
import { formatCount } from '@/utils/texts/numbers'
import { translateSeasonLabel } from '@/utils/texts/textLabels'

const progressKey = 'challenges.sub.plain'

/** Names and progress texts of badges. */
export function useBadgeTexts() {
  const { t, locale } = useTranslate()

  const dayOf = (moment: Instant) => dayKey(new Date(moment))
  const earnedOn = (moment: Instant) => formatDate(dayOf(moment), locale.value)
  const nameOf = (badge: Achievement) => translateSeasonLabel(t, badgeName(badge))
  const levelName = (key: string) => translateSeasonLabel(t, badgeTitle({ key }))

  const progressText = ({ progress, target }: Achievement) => t(progressKey, {
    done: formatCount(progress, locale.value), total: formatCount(target, locale.value),
  })

  function statusOf(badge: Achievement, isFresh = false): string {
    const { season, earnedAt } = badge
    // Freshness wins over the date: a season just earned shows its label, and the day once it is
    // no longer fresh.
    const showsDate = season && earnedAt && !isFresh
    if (showsDate) return formatDayMonth(dayOf(earnedAt), locale.value)
    const label = badgeStatus(badge, isFresh)
    // The plain progress label is swapped for one with formatted counts: 999 of 5000 becomes "999
    // of 5,000" in English.
    const hasUnformattedNumbers = label.key === progressKey
    return hasUnformattedNumbers ? progressText(badge) : translateSeasonLabel(t, label)
  }

  return { t, locale, earnedOn, nameOf, levelName, progressText, statusOf }
}
