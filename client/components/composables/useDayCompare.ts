/*
 * Sets a day's reading beside that of an earlier day and turns the two into rows of formatted
 * figures. The choice determines the earlier day, and a change of it loads both recaps into the
 * recap store. The computed values read them back from there by key, so they also follow later
 * updates of the store.
 */
import { computed, ref, watch, type Ref } from 'vue'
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
export function useDayCompare(today: () => Day, initialChoice: DayChoice, handleError: (error: unknown) => void) {
  const { t } = useTranslate()
  const recaps = useRecapStore()
  const choice = ref(initialChoice)

  // With 14 March as today, this is 13 March for "yesterday" and 7 March for "week".
  const comparedDay = computed(() => addDays(today(), choice.value === 'yesterday' ? -1 : -7))
  // A single day is a period that starts and ends on that day.
  const loadedRecap = (day: Day) => recaps.days[recapPeriodKey(day, day)]
  const bothRecaps = computed<[RecapDay, RecapDay] | null>(() => {
    const [todaysRecap, comparedRecap] = [loadedRecap(today()), loadedRecap(comparedDay.value)]
    // A recap is of no use alone, so the pair stays null until both have arrived.
    return todaysRecap && comparedRecap ? [todaysRecap, comparedRecap] : null
  })

  const loadBoth = () => Promise.all([today(), comparedDay.value].map(day => recaps.load(day, today())))
  const loadOrReportError = () => loadBoth().catch(handleError)
  // Runs at once as well, which does the first load.
  watch(choice, loadOrReportError, { immediate: true })
  // Once both recaps are there, a failed refetch doesn't reach handleError; the rejected promise
  // goes back to useAutoRefetch. Before that, the error is reported as on the first load.
  useAutoRefetch(() => bothRecaps.value ? loadBoth() : loadOrReportError())

  const choices = computed(() => [
    { value: 'yesterday', label: t('recap.yesterday') },
    { value: 'week', label: t('stats.day.weekAgo') },
  ] as const)
  const choiceLabel = computed(() => choices.value.find(({ value }) => value === choice.value)?.label ?? '')

  return { choice, bothRecaps, choices, choiceLabel, rows: useCompareRows(bothRecaps) }
}

/**
 * Each name is both a field of the recap and the end of a translation key, so a new one needs
 * both.
 */
const figures = ['minutes', 'pages', 'sessions'] as const

function useCompareRows(bothRecaps: Ref<[RecapDay, RecapDay] | null>) {
  const { t, locale } = useTranslate()
  const format = (count: number) => formatCount(count, locale.value)

  function describeDifference(difference: number): string {
    if (difference === 0) return t('stats.compare.same')
    // The text carries the direction, so the number has no sign: 20 today after 35 before gives
    // "less" with 15.
    return t(`stats.compare.${difference > 0 ? 'more' : 'less'}`, { n: format(Math.abs(difference)) })
  }

  return computed(() => figures.map(key => {
    // While there is no pair, both counts are 0, so the rows exist from the start and their change
    // reads as "same".
    const [countToday = 0, countBefore = 0] = bothRecaps.value?.map(recap => recap[key]) ?? []
    return {
      key,
      name: capitalizeFirst(t(`recap.${key}`, 2), locale.value),
      now: format(countToday),
      then: format(countBefore),
      more: countToday > countBefore,
      change: describeDifference(countToday - countBefore),
    }
  }))
}
