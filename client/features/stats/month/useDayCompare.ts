import { computed, ref, watch } from 'vue'
import type { RecapDay } from '@contract/records'
import { useRecapStore } from '@/stores/recap'
import { addDays, dayKey } from '@/utils/dates/days'
import { recapPeriodKey } from '@/utils/stamps/recap'

export type DayChoice = 'yesterday' | 'week'

/** Today's reading beside that of yesterday or a week ago. */
export function useDayCompare() {
  const recaps = useRecapStore()
  const today = dayKey()
  const against = ref<DayChoice>('yesterday')
  const failed = ref(false)

  const other = computed(() => addDays(today, against.value === 'yesterday' ? -1 : -7))
  const recapOf = (day: string) => recaps.days[recapPeriodKey(day, day)]

  const pair = computed<[RecapDay, RecapDay] | null>(() => {
    const [now, then] = [recapOf(today), recapOf(other.value)]
    return now && then ? [now, then] : null
  })
  /** Two days without a minute have nothing to tell; a week ago was chosen, so it stays. */
  const hidden = computed(() => failed.value
    || (against.value === 'yesterday' && pair.value !== null && pair.value[0].minutes + pair.value[1].minutes === 0))

  watch(other, day => {
    Promise.all([recaps.load(today, today), recaps.load(day, today)]).catch(() => { failed.value = true })
  }, { immediate: true })

  return { against, pair, hidden }
}
