import { computed, ref, watch } from 'vue'
import type { RecapDay } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useRecapStore } from '@/stores/recap'
import { addDays, dayKey } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/stamps/recap'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { formatCount } from '@/utils/texts/numbers'

export type DayChoice = 'yesterday' | 'week'

/** Today's reading beside that of yesterday or a week ago. */
export function useDayCompare(first: DayChoice, failed: (fault: unknown) => void) {
  const { t, locale } = useTranslate()
  const recaps = useRecapStore()
  const today = dayKey()
  const against = ref(first)

  const other = computed(() => addDays(today, against.value === 'yesterday' ? -1 : -7))
  const recapOf = (day: string) => recaps.days[recapPeriodKey(day, day)]
  const pair = computed<[RecapDay, RecapDay] | null>(() => {
    const [now, then] = [recapOf(today), recapOf(other.value)]
    return now && then ? [now, then] : null
  })
  watch(other, day => {
    Promise.all([recaps.load(today, today), recaps.load(day, today)]).catch(failed)
  }, { immediate: true })

  const choices = computed(() => [
    { value: 'yesterday', label: t('recap.yesterday') },
    { value: 'week', label: t('stats.day.weekAgo') },
  ] as const)
  const otherName = computed(() => choices.value.find(({ value }) => value === against.value)?.label ?? '')

  const number = (n: number) => formatCount(n, locale.value)
  const rows = computed(() => (['minutes', 'pages', 'sessions'] as const).map(key => {
    const [now = 0, then = 0] = pair.value?.map(day => day[key]) ?? []
    // The names of the rows stand for any number.
    const name = capitalizeFirst(t(`recap.${key}`, 2), locale.value)
    return { key, name, now: number(now), then: number(then), more: now > then, change: difference(now - then) }
  }))

  function difference(change: number): string {
    if (change === 0) return t('stats.compare.same')
    return t(`stats.compare.${change > 0 ? 'more' : 'less'}`, { n: number(Math.abs(change)) })
  }

  return { today, against, pair, choices, otherName, rows }
}
