import { whenever } from '@vueuse/core'
import { computed, onMounted, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Achievement, AchievementLevel, Instant } from '@contract/records'
import { drawBadgeCard, type BadgeCardModel } from '@/components/share/cards/badgeCard'
import { composerProps } from '@/components/share/composerProps'
import { call } from '@/core/call'
import { useTranslate } from '@/i18n'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { badgeShareTexts, badgeTitle } from '@/utils/badges/badgeTexts'
import { formatDate, formatShortDate } from '@/utils/dates/dateTexts'
import { dayKey } from '@/utils/dates/days'
import { formatCount } from '@/utils/texts/numbers'
import { translateSeasonLabel } from '@/utils/texts/textLabels'

/** Share image of the earned badge in the address. */
export function useBadgeShare() {
  const { t, te, locale } = useTranslate()
  const ui = useUiStore()
  const router = useRouter()
  const key = String(useRoute().params.key)
  const showsAllLevels = ref(true)

  const { value: list, load } = serverRecord(() => call('GET /achievements', { query: { today: dayKey() } }))
  const badge = computed(() => list.value?.items.find(item => item.key === key && item.earned))
  onMounted(() => load().catch(ui.apiError))
  whenever(() => list.value && !badge.value, () => router.replace('/challenges/badges'))

  /** Date of a level, or null if an import has earned it. */
  const earnedOn = (level: AchievementLevel | undefined, format: (moment: Instant) => string) =>
    level?.earnedAt && !level.quiet ? format(level.earnedAt) : null

  function cardOf(badge: Achievement): BadgeCardModel {
    const { icon, level, levels, season } = badge
    const current = levels[level - 1]
    return {
      ...badgeShareTexts(t, te, locale.value, badge),
      badge: { icon, level, levels: levels.length, season },
      all: showsAllLevels.value,
      ladder: levels.map(each => ({
        name: translateSeasonLabel(t, badgeTitle(each)),
        short: formatCount(each.target, locale.value),
        date: earnedOn(each, moment => formatShortDate(new Date(moment), locale.value)),
        reached: !!each.earnedAt,
        newest: each === current,
      })),
      date: earnedOn(current, moment => formatDate(dayKey(new Date(moment)), locale.value)),
      earned: t('challenges.badges.earned'),
    }
  }

  const card = computed(() => badge.value?.shareable ? cardOf(badge.value) : null)
  const picture = computed(() => composerProps(card.value, (model, format, theme, scale) =>
    drawBadgeCard(model, format, theme, scale, t('challenges.share.label'))))
  const title = computed(() => card.value?.title ?? '')

  return { t, key, badge, picture, title, showsAllLevels }
}
