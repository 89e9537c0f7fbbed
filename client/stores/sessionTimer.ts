/*
 * Derives a ticking clock from the stored reading session of one book. `start`, `toggle`, `stop`
 * and `clear` all pass the next state through `keep`, which shows and saves it in one step. The
 * interval only moves `now`, and the elapsed time follows from that and the state.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useScreenAwake } from '@/core/screenAwake'
import { loadSessionState, saveSessionState } from '@/core/sessionStorage'
import {
  isRunning, isStopped, newSessionState, pauseSession, resumeSession, sessionElapsedMs, stopSession,
  type SessionTimerState, type StoppedSession,
} from '@/utils/readingSession'
import { useAuthStore } from './auth'

/** The clock of a reading session. The device keeps it, so that it runs on while the app is closed. */
export function useSessionTimer(userBookId: Id) {
  const readerId = useAuthStore().me?.id ?? ''
  const state = ref<SessionTimerState | null>(loadSessionState(userBookId, readerId))
  const now = ref(Date.now())

  const elapsed = computed(() => state.value ? sessionElapsedMs(state.value, now.value) : 0)
  const running = computed(() => state.value !== null && isRunning(state.value))

  const tick = () => { now.value = Date.now() }
  useIntervalFn(tick, 1000)
  useScreenAwake(() => running.value)

  function keep<State extends SessionTimerState | null>(next: State): State {
    state.value = next
    saveSessionState(next, userBookId)
    // Without this, `elapsed` would use a time up to a second old until the next interval.
    tick()
    return next
  }

  /** Goes on with a session that is still open, else begins one. */
  function start(startPage: number) {
    // An open session is kept as it is, so `startPage` counts only for a new one.
    keep(state.value && !isStopped(state.value) ? state.value : newSessionState({ readerId, userBookId, startPage }))
  }

  function toggle() {
    if (state.value) keep(running.value ? pauseSession(state.value) : resumeSession(state.value))
  }

  // Null if there is no session. A stopped session stays in `state` and is saved like the others.
  const stop = (): StoppedSession | null => state.value && keep(stopSession(state.value))
  const clear = () => { keep(null) }

  return { state, elapsed, running, start, toggle, stop, clear }
}
