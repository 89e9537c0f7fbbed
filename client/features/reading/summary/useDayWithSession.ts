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

type Session = ReturnType<typeof useStoppedSession>

/** Computes the status of the day on which a session ended, including the session, whether or not it is saved. */
export function useDayWithSession({ correctedSession, mustConfirmMinutes, savedResult }: Session) {
  const ui = useUiStore()
  const library = useLibraryStore()
  const { daysLatestFirst, firstDay, lastDay, minutesBeforeMidnight } = useSessionDays(correctedSession)

  /** The home data of each day as the server knows it, without this session. */
  const homesBeforeSession = serverRecords((date: Day) => call('GET /home', { query: { date } }))
  const loadHomeBeforeSession = () => homesBeforeSession.load(firstDay.value)
  watch(firstDay, () => loadHomeBeforeSession().catch(ui.reportErrorQuietly))

  const dayWithSession = computed(() => {
    if (savedResult.value) return savedResult.value.today
    const isSessionInHome = !mustConfirmMinutes
    if (library.home && isSessionInHome) return rollOverToday(library.home.today, lastDay.value)
    const homeBeforeSession = homesBeforeSession.values.value[firstDay.value] ?? library.home
    return addSessionDays(homeBeforeSession?.today ?? unknownDay, daysLatestFirst.value)
  })

  return { dayWithSession, lastDay, minutesBeforeMidnight, loadHomeBeforeSession }
}

/** The days on which the session was read. If the timer was forgotten, they change with the confirmed minutes. */
function useSessionDays(session: Session['correctedSession']) {
  const daysLatestFirst = computed<ReturnType<typeof daysRead>>(() =>
    session.value ? daysRead(session.value) : [{ localDate: dayKey(), durationS: 0 }])
  const lastDay = computed(() => daysLatestFirst.value[0].localDate)
  const firstDay = computed(() => daysLatestFirst.value.at(-1)?.localDate ?? lastDay.value)

  const minutesBeforeMidnight = computed(() => {
    const dayBefore = addDays(lastDay.value, -1)
    const evening = daysLatestFirst.value.find(({ localDate }) => localDate === dayBefore)
    return Math.round((evening?.durationS ?? 0) / 60)
  })

  return { daysLatestFirst, firstDay, lastDay, minutesBeforeMidnight }
}
