import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'
import type { Id } from '@contract/records'
import { useScreenAwake } from '@/core/screenAwake'
import { loadSessionState, saveSessionState, sessionStateKey } from '@/core/sessionTimerStorage'
import { lastReaderId } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import {
  isRunning, isStopped, newSessionState, pauseSession, resumeSession, sessionElapsedMs, stopSession, adjustStartTime,
  type SessionTimerState, type StoppedSession,
} from '@/utils/reading/readingSession'
import { sessionMsToday } from '@/utils/reading/sessionDays'

/** Smaller corrections of the device's clock are ignored. */
const clockToleranceMs = 2000

/** Measures a reading session. The device stores its state, so that the timer continues while the app is closed. */
export function useSessionTimer(userBookId: Id) {
  // While the launch screen is shown, the reader isn't known yet. Show the last reader's session meanwhile.
  const readerId = useAuthStore().me?.id ?? lastReaderId() ?? ''
  const { state, elapsedMs, elapsedMsToday, updateTime, steadyElapsedMs, save } = useStoredState(userBookId, readerId)
  const running = computed(() => state.value !== null && isRunning(state.value))

  function tick() {
    updateTime()
    if (!state.value || !running.value) return
    const trueElapsedMs = steadyElapsedMs()
    const wasClockSetBack = trueElapsedMs - elapsedMs.value > clockToleranceMs
    if (wasClockSetBack) save(adjustStartTime(state.value, trueElapsedMs))
  }
  useIntervalFn(tick, 1000)
  useScreenAwake(() => running.value)

  function startOrContinue(startPage: number) {
    const openSession = state.value && !isStopped(state.value) ? state.value : null
    if (openSession) adjustFutureStart(openSession)
    else save(newSessionState({ readerId, userBookId, startPage }))
  }

  /** Saves an open session only if the clock was set back: saving could undo what another window has just changed. */
  function adjustFutureStart(openSession: SessionTimerState) {
    const startsInFuture = (openSession.runningSince ?? 0) > Date.now()
    if (startsInFuture) save(adjustStartTime(openSession, sessionElapsedMs(openSession)))
  }

  function toggle() {
    tick()
    if (state.value) save(running.value ? pauseSession(state.value) : resumeSession(state.value))
  }

  function stop(): StoppedSession | null {
    tick()
    return state.value && save(stopSession(state.value))
  }

  const clear = () => { save(null) }

  return { state, elapsedMs, elapsedMsToday, running, start: startOrContinue, toggle, stop, clear }
}

function useStoredState(userBookId: Id, readerId: Id) {
  const state = ref<SessionTimerState | null>(loadSessionState(userBookId, readerId))
  const now = ref(Date.now())
  const updateTime = () => { now.value = Date.now() }
  const elapsedMs = computed(() => state.value ? sessionElapsedMs(state.value, now.value) : 0)
  /** The reading time since midnight. Earlier reading counts for the day before. */
  const elapsedMsToday = computed(() => state.value ? sessionMsToday(state.value, now.value) : 0)
  const { resetSteadyClock, steadyElapsedMs } = useSteadyClock(elapsedMs)

  function showState(newState: SessionTimerState | null) {
    state.value = newState
    updateTime()
    resetSteadyClock()
  }

  function save<State extends SessionTimerState | null>(newState: State): State {
    saveSessionState(newState, userBookId)
    showState(newState)
    return newState
  }

  // Another window may change the session, and the browser may restore this page from memory with an old state. If the
  // old state were used, a session that was stopped elsewhere would be counted twice.
  const showStoredState = () => showState(loadSessionState(userBookId, readerId))
  useEventListener(window, 'storage', ({ key }) => { if (key === sessionStateKey(userBookId)) showStoredState() })
  useEventListener(window, 'pageshow', ({ persisted }) => { if (persisted) showStoredState() })

  return { state, elapsedMs, elapsedMsToday, updateTime, steadyElapsedMs, save }
}

/** Measures the elapsed time of a running session by a clock that nobody can set back, unlike the device's. */
function useSteadyClock(elapsedMs: Readonly<Ref<number>>) {
  const readClocks = () => ({ elapsedMs: elapsedMs.value, steadyMs: performance.now() })
  let lastReset = readClocks()
  const resetSteadyClock = () => { lastReset = readClocks() }
  const steadyElapsedMs = () => lastReset.elapsedMs + performance.now() - lastReset.steadyMs
  return { resetSteadyClock, steadyElapsedMs }
}
