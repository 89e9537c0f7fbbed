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
  const readerId = useAuthStore().me?.id ?? ''
  const storedSession = loadSessionState(userBookId, readerId)
  // A session that isn't stopped is the next one, started in another window.
  const measuredSession = storedSession && isStopped(storedSession) ? storedSession : null
  /** Whether the timer was probably forgotten. The session is saved only after the reader has confirmed its minutes. */
  const mustConfirmMinutes = measuredSession !== null && isImplausiblyLong(measuredSession)
  /** The session as it was last saved, for example before a reload, if the server may not have received it. */
  const unsentSession = measuredSession && findUnsentSession(readerId, measuredSession.sessionId)
  const enteredMinutes = ref(measuredSession ? suggestMinutes(measuredSession, Boolean(unsentSession)) : 0)

  /** The session with the entered minutes if the timer was forgotten, and as it was measured otherwise. */
  const correctedSession = computed(() =>
    measuredSession && mustConfirmMinutes ? withMinutesRead(measuredSession, enteredMinutes.value) : measuredSession)
  const sessionToSave = computed<StoppedSession | null>(() =>
    correctedSession.value && isLongEnoughToSave(correctedSession.value) ? correctedSession.value : null)

  const savedResult = useSavedResult(userBookId, measuredSession?.sessionId)
  const shownMinutes = computed(() =>
    savedResult.value ? Math.round(savedResult.value.session.durationS / 60) : enteredMinutes.value)
  const endPage = computed(() =>
    savedResult.value?.session.endPage ?? unsentSession?.endPage ?? measuredSession?.startPage)

  /** Whether the timer still holds this session. Another window may have ended it and started the next one. */
  const isSessionInTimer = () =>
    measuredSession !== null && loadSessionState(userBookId, readerId)?.sessionId === measuredSession.sessionId
  const clearTimer = () => { if (isSessionInTimer()) saveSessionState(null, userBookId) }

  return {
    mustConfirmMinutes, enteredMinutes, shownMinutes, endPage, correctedSession, sessionToSave, savedResult,
    isSessionInTimer, clearTimer,
  }
}

/** Suggests the daily goal if the timer ran overnight, unless the reader has already confirmed other minutes. */
function suggestMinutes(session: StoppedSession, isConfirmed: boolean): number {
  const dailyGoalMinutes = useAuthStore().settings?.dailyGoalMinutes ?? 20
  const measuredMinutes = Math.round(sessionElapsedMs(session) / 60_000)
  return ranOvernight(session) && !isConfirmed ? dailyGoalMinutes : measuredMinutes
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
