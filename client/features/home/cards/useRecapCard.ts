import { computed, ref, watch } from 'vue'
import type { RecapDay, TodayStatus } from '@contract/records'
import { latestOnly } from '@/core/latest'
import { logUnexpectedError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useRecapStore } from '@/stores/recap'
import { recapPeriodKey, recapPeriodStart, type RecapKind } from '@/utils/recaps/recap'

/** Loads the recap of the period that the reader has chosen. */
export function useRecapCard(today: () => TodayStatus) {
  const recaps = useRecapStore()
  const period = ref<RecapKind>('today')
  const hidden = ref(false)

  const date = computed(() => today().date)
  const from = computed(() => recapPeriodStart(period.value, date.value))
  const recap = computed(() => {
    const loadedRecap = recaps.days[recapPeriodKey(from.value, date.value)]
    return loadedRecap ? withMinutesToday(loadedRecap, today()) : null
  })

  const startCall = latestOnly()

  async function load() {
    const isNewest = startCall()
    const firstDay = from.value
    const currentDay = date.value
    const lastDay = currentDay
    try {
      await recaps.load(lastDay, currentDay, firstDay)
      if (isNewest()) hidden.value = false
    } catch (error) {
      logUnexpectedError(error)
      // Keep a recap that is already loaded, and ignore the error if another period is shown now.
      if (!isNewest() || recap.value) return
      const canShowTodayInstead = firstDay !== currentDay
      hidden.value = !canShowTodayInstead
      period.value = 'today'
    }
  }

  watch([from, date, () => today().minutes], load, { immediate: true })
  useAutoRefetch(load)

  return { period, recap, hidden }
}

/** Adds minutes that only today's status includes: without a connection, the recap lacks the latest session. */
function withMinutesToday(recap: RecapDay, { minutes, currentStreak }: TodayStatus): RecapDay {
  if (minutes <= recap.minutes) return recap
  const sessions = Math.max(1, recap.sessions)
  const daysRead = Math.max(1, recap.daysRead)
  return { ...recap, minutes, currentStreak, sessions, daysRead }
}
