import { computed, onScopeDispose, ref } from 'vue'
import type { Id } from '@contract/records'
import { findUnsentSession } from '@/core/outbox'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import {
  isImplausiblyLong, isLongEnoughToSave, isStopped, ranOvernight, sessionElapsedMs, withMinutesRead,
  type StoppedSession,
} from '@/utils/reading/readingSession'

/** Finds the session that was just stopped, and lets the reader correct its minutes if the timer was forgotten. */
export function useStoppedSession(userBookId: Id) {
  const auth = useAuthStore()
  const readerId = auth.me?.id ?? ''

  const session = loadStoppedSession(userBookId, readerId)
  const timerMinutes = session ? Math.round(sessionElapsedMs(session) / 60_000) : 0

  /** Whether the timer was probably forgotten. The session is saved only after the reader has confirmed its minutes. */
  const mustConfirmMinutes = session !== null && isImplausiblyLong(session)
  /** The session as it was last saved, if the server may not have received it before the page was reloaded. */
  const unsentSession = session && findUnsentSession(readerId, session.sessionId)
  const suggestsDailyGoal = session !== null && !unsentSession && ranOvernight(session)
  const dailyGoalMinutes = auth.settings?.dailyGoalMinutes ?? 20
  const minutesRead = ref(suggestsDailyGoal ? dailyGoalMinutes : timerMinutes)

  const confirmedSession = computed(() =>
    session && mustConfirmMinutes ? withMinutesRead(session, minutesRead.value) : session)
  const sessionToSave = computed<StoppedSession | null>(() =>
    confirmedSession.value && isLongEnoughToSave(confirmedSession.value) ? confirmedSession.value : null)

  const savedResult = useSavedResult(userBookId, session?.sessionId)
  const minutes = computed(() =>
    savedResult.value ? Math.round(savedResult.value.session.durationS / 60) : minutesRead.value)
  const endPage = computed(() =>
    savedResult.value?.session.endPage ?? unsentSession?.endPage ?? session?.startPage)

  /** Whether this session is still stored. Another window may have ended it and started the next one. */
  const isStored = () => session !== null && loadSessionState(userBookId, readerId)?.sessionId === session.sessionId
  const removeFromDevice = () => { if (isStored()) saveSessionState(null, userBookId) }

  return {
    mustConfirmMinutes, minutesRead, minutes, endPage, confirmedSession, sessionToSave, savedResult,
    isStored, removeFromDevice,
  }
}

/** Ignores a session that isn't stopped, because it is the next one, started in another window. */
function loadStoppedSession(userBookId: Id, readerId: Id): StoppedSession | null {
  const state = loadSessionState(userBookId, readerId)
  return state && isStopped(state) ? state : null
}

/** The server's response to the saved session, even if the session was sent automatically after a reconnect. */
function useSavedResult(userBookId: Id, sessionId: Id | undefined) {
  const library = useLibraryStore()
  onScopeDispose(() => { delete library.stopped[userBookId] })
  return computed(() => {
    const latestResult = library.stopped[userBookId]
    return latestResult && latestResult.session.id === sessionId ? latestResult : null
  })
}
