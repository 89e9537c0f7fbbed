import { computed, watch } from 'vue'
import type { Day, TodayStatus } from '@contract/records'
import { call } from '@/core/call'
import { useLibraryStore } from '@/stores/library'
import { serverRecords } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { addDays, dayKey } from '@/utils/dates/days'
import { daysRead } from '@/utils/reading/readingSession'
import { addSessionDays, rollOverToday } from '@/utils/reading/today'
import type { useStoppedSession } from './useStoppedSession'

/** The day's status until the server's is loaded. */
const unknownDay: TodayStatus = {
  date: '', minutes: 0, goalMinutes: 20, minutesLeft: 20, stampMinutes: 20, stamped: false, currentStreak: 0,
}

/** Computes the status of the day on which a session ended, including the session, whether or not it is saved. */
export function useDayWithSession(
  { correctedSession, mustConfirmMinutes, savedResult }: ReturnType<typeof useStoppedSession>,
) {
  const ui = useUiStore()
  const library = useLibraryStore()

  /** The days of the session, the latest first. If the timer was forgotten, they change with the confirmed minutes. */
  const daysLatestFirst = computed<ReturnType<typeof daysRead>>(() =>
    correctedSession.value ? daysRead(correctedSession.value) : [{ localDate: dayKey(), durationS: 0 }])
  const lastDay = computed(() => daysLatestFirst.value[0].localDate)
  const firstDay = computed(() => daysLatestFirst.value.at(-1)?.localDate ?? lastDay.value)

  const minutesBeforeMidnight = computed(() => {
    const dayBefore = addDays(lastDay.value, -1)
    const evening = daysLatestFirst.value.find(({ localDate }) => localDate === dayBefore)
    return Math.round((evening?.durationS ?? 0) / 60)
  })

  /** The home data of each day as the server knows it, without this session. */
  const homeBeforeSession = serverRecords((date: Day) => call('GET /home', { query: { date } }))
  const loadFirstDay = () => homeBeforeSession.load(firstDay.value)
  watch(firstDay, () => loadFirstDay().catch(ui.reportErrorQuietly))

  function addSessionToFirstDay(): TodayStatus {
    const home = homeBeforeSession.values.value[firstDay.value] ?? library.home
    return addSessionDays(home?.today ?? unknownDay, daysLatestFirst.value)
  }

  const today = computed(() => {
    if (savedResult.value) return savedResult.value.today
    const isSessionInHome = !mustConfirmMinutes
    if (library.home && isSessionInHome) return rollOverToday(library.home.today, lastDay.value)
    return addSessionToFirstDay()
  })

  return { today, lastDay, minutesBeforeMidnight, loadFirstDay }
}
