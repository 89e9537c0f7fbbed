import { computed } from 'vue'
import type { EarnedBadge } from '@contract/records'
import { useTranslate } from '@/i18n'
import { topLevelPerFamily } from '@/utils/badges/badges'
import { badgeFamilyTitle, badgeReachedText, badgeTitle, newBadgesTitle } from '@/utils/badges/badgeTexts'
import { translateSeasonLabel, type TextLabel } from '@/utils/texts/textLabels'

/** Texts and link for new badges. */
export function useBadgeNews(badges: () => readonly EarnedBadge[], fromImport: () => boolean) {
  const { t, te, locale } = useTranslate()
  const textOf = (label: TextLabel) => translateSeasonLabel(t, label)

  const shown = computed(() => topLevelPerFamily(badges()))
  const single = computed(() => shown.value.length === 1 ? shown.value[0] : undefined)

  const title = computed(() => single.value && !single.value.season
    ? badgeReachedText(t, te, locale.value, single.value)
    : textOf(newBadgesTitle(shown.value)))

  const about = computed(() => {
    if (single.value) {
      const label = badgeFamilyTitle(single.value)
      if (!label) return ''
      const family = textOf(label)
      // The first level of some badges has the same name as the badge.
      return t(family === title.value ? 'challenges.share.level' : 'challenges.badges.levelOf', { ...single.value, family })
    }
    const names = shown.value.slice(0, 2).map(badge => textOf(badgeTitle(badge))).join(', ')
    return shown.value.length > 2 ? t('challenges.badges.andMore', { names }) : names
  })
  const sub = computed(() =>
    about.value && fromImport() ? t('challenges.badges.afterImport', { names: about.value }) : about.value)

  const kicker = computed(() =>
    t(single.value && single.value.levels > 1 ? 'challenges.badges.kickerLevel' : 'challenges.badges.kickerBadge'))

  const to = computed(() =>
    `/challenges/badges${single.value ? `?open=${encodeURIComponent(single.value.family)}` : ''}`)

  return { shown, single, kicker, title, sub, to }
}
