/*
 * Gathers what the sharing of a month's stamp card needs, and renders the picture on request. The
 * title and statistics follow the loaded card and the language, so they can be shown before
 * anything is drawn. Rendering takes their current values, adds the labels and the stamp design,
 * and passes everything to the canvas code. The month is a plain value, so another month needs a
 * new call.
 */
import { computed, ref } from 'vue'
import type { Month } from '@contract/records'
import type { ShareFormat } from '@/components/share/engine/formats'
import { shareThemePalette, type ShareThemeId } from '@/components/share/engine/themes'
import { dynamicKey, useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { monthTitle } from '@/utils/dates/dateTexts'
import { cardStampKind } from '@/utils/stamps/stampDays'
import { formatCount } from '@/utils/texts/numbers'
import { useStampMonth } from '../card/useStampMonth'
import { drawStampCard } from './drawStampCard'

/** Texts and stamps for sharing the card of a month. */
export function useStampShare(month: Month) {
  const { t, locale } = useTranslate()
  const auth = useAuthStore()
  const { card } = useStampMonth(() => month)
  const title = computed(() => monthTitle(month, locale.value))
  const showStats = ref(true)

  const stats = computed(() => {
    // Only a missing number becomes a dash; a zero is shown as a count.
    const formatStat = (count: number | undefined) => count === undefined ? '–' : formatCount(count, locale.value)
    // While a count is unknown, its label takes the plural form for 2. A known 0 is passed on as
    // 0, because `??` replaces only null and undefined.
    const pluralCount = 2
    const { stampsInMonth, longestStreak, hoursInMonth } = card.value ?? {}
    return [
      { value: formatStat(stampsInMonth), label: t('stampShare.stamps', stampsInMonth ?? pluralCount) },
      { value: formatStat(longestStreak), label: t('stampShare.longest') },
      { value: formatStat(hoursInMonth), label: t('stampShare.hours', hoursInMonth ?? pluralCount) },
    ]
  })

  async function render(format: ShareFormat, theme: ShareThemeId) {
    // Callers must wait until `card` is filled, or the returned promise rejects.
    if (!card.value) throw new Error('There is no card to draw yet.')
    const largeStampKind = cardStampKind(auth.settings?.stampStyle, month)
    return drawStampCard({
      format,
      theme: shareThemePalette(theme),
      month,
      monthTitle: title.value,
      monthLabel: title.value, // Shown beside the logo.
      days: card.value.days,
      bigKind: largeStampKind,
      showStats: showStats.value,
      stats: stats.value,
      labels: cardLabels(largeStampKind),
    })
  }

  const cardLabels = (largeStampKind: string) => ({
    paperTitle: t('stampCard.paperTitle'),
    paperSub: t('stampCard.paperSub'),
    weekdays: Array.from({ length: 7 }, (_, weekday) => t(dynamicKey(`home.days.${weekday}`))),
    ringTop: t('stamps.ringTop'),
    bigName: t(dynamicKey(`stamps.kind.${largeStampKind}`)),
  })

  return { card, title, showStats, stats, render }
}
