import { computed, ref, watch } from 'vue'
import type { RecapDay, TodayStatus } from '@contract/records'
import { logUnexpectedError } from '@/core/faults'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useRecapStore } from '@/stores/recap'
import { recapPeriodKey, recapPeriodStart, type RecapKind } from '@/utils/recaps/recap'

/** The recap of the period that the reader looks at. */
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
    const wasToday = from.value === date.value
    try {
      await recaps.load(date.value, date.value, from.value)
      if (isNewest()) hidden.value = false
    } catch (error) {
      logUnexpectedError(error)
      // The reader may look at another period by now, and what is known of this one stays.
      if (!isNewest() || recap.value) return
      period.value = 'today'
      hidden.value = wasToday
    }
  }

  watch([from, date, () => today().minutes], load, { immediate: true })
  useAutoRefetch(load)

  return { period, recap, hidden }
}

/** Without a connection only the day itself knows of the latest session. */
function withMinutesToday(recap: RecapDay, { minutes, currentStreak }: TodayStatus): RecapDay {
  if (minutes <= recap.minutes) return recap
  const sessions = Math.max(1, recap.sessions)
  const daysRead = Math.max(1, recap.daysRead)
  return { ...recap, minutes, currentStreak, sessions, daysRead }
}
