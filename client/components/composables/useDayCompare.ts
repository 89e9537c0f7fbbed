import { computed, ref, watch } from 'vue'
import type { Day, RecapDay } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useRecapStore } from '@/stores/recap'
import { addDays } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/recaps/recap'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { formatCount } from '@/utils/texts/numbers'

export type DayChoice = 'yesterday' | 'week'

/** Compares today's reading with yesterday or the same day a week ago. */
export function useDayCompare(today: () => Day, first: DayChoice, failed: (fault: unknown) => void) {
  const { t, locale } = useTranslate()
  const recaps = useRecapStore()
  const against = ref(first)

  const other = computed(() => addDays(today(), against.value === 'yesterday' ? -1 : -7))
  const recapOf = (day: Day) => recaps.days[recapPeriodKey(day, day)]
  const pair = computed<[RecapDay, RecapDay] | null>(() => {
    const [now, then] = [recapOf(today()), recapOf(other.value)]
    return now && then ? [now, then] : null
  })
  const loadOrThrow = () => Promise.all([today(), other.value].map(day => recaps.load(day, today())))
  const load = () => loadOrThrow().catch(failed)
  watch(against, load, { immediate: true })
  useAutoRefetch(() => pair.value ? loadOrThrow() : load())

  const choices = computed(() => [
    { value: 'yesterday', label: t('recap.yesterday') },
    { value: 'week', label: t('stats.day.weekAgo') },
  ] as const)
  const otherName = computed(() => choices.value.find(({ value }) => value === against.value)?.label ?? '')

  const number = (n: number) => formatCount(n, locale.value)
  const rows = computed(() => (['minutes', 'pages', 'sessions'] as const).map(key => {
    const [now = 0, then = 0] = pair.value?.map(day => day[key]) ?? []
    // Row names use the plural.
    const name = capitalizeFirst(t(`recap.${key}`, 2), locale.value)
    return { key, name, now: number(now), then: number(then), more: now > then, change: difference(now - then) }
  }))

  function difference(change: number): string {
    if (change === 0) return t('stats.compare.same')
    return t(`stats.compare.${change > 0 ? 'more' : 'less'}`, { n: number(Math.abs(change)) })
  }

  return { against, pair, choices, otherName, rows }
}
