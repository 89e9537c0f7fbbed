/*
 * Derives the texts and the link for newly earned badges from two getters, so that they follow the
 * reactive data behind them. The badges are first reduced with `topLevelPerFamily`, and the rest
 * depends on whether exactly one is left: a single badge gets its own title, level and link, while
 * none or several share general texts.
 */
import { computed } from 'vue'
import type { EarnedBadge } from '@contract/records'
import { useTranslate } from '@/i18n'
import { topLevelPerFamily } from '@/utils/badges/badges'
import { badgeFamilyTitle, badgeReachedText, badgeTitle, newBadgesTitle } from '@/utils/badges/badgeTexts'
import { translateSeasonLabel, type TextLabel } from '@/utils/texts/textLabels'

/** Texts and link for new badges. */
export function useBadgeNews(badges: () => readonly EarnedBadge[], fromImport: () => boolean) {
  const { t, te, locale } = useTranslate()
  const labelText = (label: TextLabel) => translateSeasonLabel(t, label)

  const shownBadges = computed(() => topLevelPerFamily(badges()))
  const singleBadge = computed(() => shownBadges.value.length === 1 ? shownBadges.value[0] : undefined)

  const kicker = computed(() => {
    const isNewLevel = !!singleBadge.value && singleBadge.value.levels > 1
    return t(isNewLevel ? 'challenges.badges.kickerLevel' : 'challenges.badges.kickerBadge')
  })

  const title = computed(() => {
    const badge = singleBadge.value
    // Only a single badge without a season gets the reached text.
    const isReadingMilestone = !!badge && !badge.season
    if (isReadingMilestone) return badgeReachedText(t, te, locale.value, badge)
    return labelText(newBadgesTitle(shownBadges.value))
  })

  const subtitle = computed(() => {
    const names = singleBadge.value ? familyAndLevel(singleBadge.value) : firstBadgeNames()
    // Empty names stay empty after an import too, instead of leaving a gap in the sentence.
    return names && fromImport() ? t('challenges.badges.afterImport', { names }) : names
  })

  function familyAndLevel(badge: EarnedBadge): string {
    const label = badgeFamilyTitle(badge)
    if (!label) return ''
    const family = labelText(label)
    // The first level of some badges has the same name as the badge.
    const isFamilyInTitle = family === title.value
    // Compares translated texts, so `title` must not depend on `subtitle`.
    if (isFamilyInTitle) return t('challenges.share.level', { ...badge, family })
    return t('challenges.badges.levelOf', { ...badge, family })
  }

  function firstBadgeNames(): string {
    const names = shownBadges.value.slice(0, 2).map(badge => labelText(badgeTitle(badge))).join(', ')
    // Names a, b and c give "a, b" inside the `andMore` text, and two names stand alone.
    return shownBadges.value.length > 2 ? t('challenges.badges.andMore', { names }) : names
  }

  const link = computed(() => {
    const query = singleBadge.value ? `?open=${encodeURIComponent(singleBadge.value.family)}` : ''
    return `/challenges/badges${query}`
  })

  return { shownBadges, singleBadge, kicker, title, subtitle, link }
}
