import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { useScreenAwake } from '@/core/screenAwake'
import { loadSessionState, saveSessionState, sessionStateKey } from '@/core/sessionTimerStorage'
import { lastReaderId } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'
import {
  isRunning, isStopped, newSessionState, pauseSession, resumeSession, sessionElapsedMs, stopSession, withElapsed,
  type SessionTimerState, type StoppedSession,
} from '@/utils/reading/readingSession'
import { sessionMsToday } from '@/utils/reading/sessionDays'

/** A clock that is put right by less is let be. */
const clockPlay = 2000

/** The clock of a reading session. The device keeps it, so that it runs on while the app is closed. */
export function useSessionTimer(userBookId: Id) {
  // Beneath the launch screen nobody is known yet. The clock of whoever was here last runs on there.
  const readerId = useAuthStore().me?.id ?? lastReaderId() ?? ''
  const state = ref<SessionTimerState | null>(loadSessionState(userBookId, readerId))
  const now = ref(Date.now())

  const elapsed = computed(() => state.value ? sessionElapsedMs(state.value, now.value) : 0)
  /** Since midnight: what was read before is that day's. */
  const elapsedToday = computed(() => state.value ? sessionMsToday(state.value, now.value) : 0)
  const running = computed(() => state.value !== null && isRunning(state.value))

  /** By the page's own clock, which nobody can put back, though it may stand still while the device sleeps. */
  let certain = { elapsed: elapsed.value, at: performance.now() }

  function tick() {
    now.value = Date.now()
    if (!state.value || !running.value) return
    const least = certain.elapsed + performance.now() - certain.at
    if (least - elapsed.value > clockPlay) keep(withElapsed(state.value, least))
  }
  useIntervalFn(tick, 1000)
  useScreenAwake(() => running.value)

  function show(next: SessionTimerState | null) {
    state.value = next
    now.value = Date.now()
    certain = { elapsed: elapsed.value, at: performance.now() }
  }

  function keep<State extends SessionTimerState | null>(next: State): State {
    saveSessionState(next, userBookId)
    show(next)
    return next
  }

  // Two windows show one session, and the way back may bring a page out of the browser's memory as it was left: what is
  // stopped in one of them must not be counted again by the other.
  const showKept = () => show(loadSessionState(userBookId, readerId))
  useEventListener(window, 'storage', ({ key }) => { if (key === sessionStateKey(userBookId)) showKept() })
  useEventListener(window, 'pageshow', ({ persisted }) => { if (persisted) showKept() })

  /** Goes on with a session that is still open, else begins one. */
  function start(startPage: number) {
    const open = state.value && !isStopped(state.value) ? state.value : null
    // Written anew, it would undo what another window has done just now. Only a clock that was put back needs that.
    if (open && (open.runningSince ?? 0) <= Date.now()) return
    keep(open ? withElapsed(open, sessionElapsedMs(open)) : newSessionState({ readerId, userBookId, startPage }))
  }

  function toggle() {
    tick()
    if (state.value) keep(running.value ? pauseSession(state.value) : resumeSession(state.value))
  }

  function stop(): StoppedSession | null {
    tick()
    return state.value && keep(stopSession(state.value))
  }

  const clear = () => { keep(null) }

  return { state, elapsed, elapsedToday, running, start, toggle, stop, clear }
}
