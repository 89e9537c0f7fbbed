/*
 * Builds what is needed to share one badge as an image. The key from the route selects a badge
 * from the list of achievements, which is requested on mount; a card model is computed from that
 * badge, and the composer props combine the model with the function that draws it. These steps are
 * computed, so a switch of `showsAllLevels` or of the language reaches the card without a new
 * request. Until the list is there, the card is null and the title empty.
 */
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
  const translation = useTranslate()
  const { t } = translation
  const key = String(useRoute().params.key)
  const badge = useEarnedBadge(key)
  const showsAllLevels = ref(true)

  // A badge that isn't shareable gives no card, though it stays in `badge` and causes no redirect.
  const card = computed(() =>
    badge.value?.shareable ? badgeCard(badge.value, showsAllLevels.value, translation) : null)
  const composer = computed(() => composerProps(card.value, (model, format, theme, scale) =>
    drawBadgeCard(model, format, theme, scale, t('challenges.share.label'))))
  const title = computed(() => card.value?.title ?? '')

  return { t, key, badge, composer, title, showsAllLevels }
}

/** Loads a badge. If the reader hasn't earned it, the page with all badges opens instead. */
function useEarnedBadge(key: string) {
  const ui = useUiStore()
  const router = useRouter()

  const { value: list, load } = serverRecord(() => call('GET /achievements', { query: { today: dayKey() } }))
  const badge = computed(() => list.value?.items.find(item => item.key === key && item.earned))
  onMounted(() => load().catch(ui.apiError))
  // Waits for the list, since a missing badge proves nothing before it arrives. `replace` keeps
  // this address out of the history, so going back doesn't end in the same redirect.
  whenever(() => list.value && !badge.value, () => router.replace('/challenges/badges'))
  return badge
}

function badgeCard(
  badge: Achievement, showsAllLevels: boolean, { t, te, locale }: ReturnType<typeof useTranslate>,
): BadgeCardModel {
  const { icon, level, levels, season } = badge
  // `level` counts from 1: at level 2 the current entry is `levels[1]`. At level 0 there is none,
  // so the card has no date and no step is the newest.
  const currentLevel = levels[level - 1]
  const levelSteps = levels.map(step => ({
    name: translateSeasonLabel(t, badgeTitle(step)),
    short: formatCount(step.target, locale.value),
    date: earnedOn(step, moment => formatShortDate(new Date(moment), locale.value)),
    reached: !!step.earnedAt,
    newest: step === currentLevel,
  }))
  // The texts are spread first, so the fields below win where names coincide.
  return {
    ...badgeShareTexts(t, te, locale.value, badge),
    badge: { icon, level, levels: levels.length, season },
    all: showsAllLevels,
    ladder: levelSteps,
    date: earnedOn(currentLevel, moment => formatDate(dayKey(new Date(moment)), locale.value)),
    earned: t('challenges.badges.earned'),
  }
}

/** Date on which the reader earned a level. Levels that were earned by an import have none. */
const earnedOn = (level: AchievementLevel | undefined, format: (moment: Instant) => string) =>
  level?.earnedAt && !level.quiet ? format(level.earnedAt) : null
