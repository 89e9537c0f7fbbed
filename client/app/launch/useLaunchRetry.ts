import { useEventListener, useIntervalFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { launchOutcome, type LaunchFailure } from './gate'

const retryIntervalMs = 10_000

/** For a start without a server: starts the app afresh as soon as there is one again. */
export function useLaunchRetry() {
  const auth = useAuthStore()
  const trouble = ref<LaunchFailure | null>(null)
  /** Whether the reader is waiting for an answer. */
  const busy = ref(false)
  let pendingAttempt: Promise<boolean> | null = null

  async function restartIfReachable(): Promise<boolean> {
    try {
      await auth.load(true)
      window.location.reload()
      return true
    } catch (error) {
      trouble.value = launchOutcome(error, navigator.onLine)
      return false
    }
  }

  const attemptRestart = () => pendingAttempt ??= restartIfReachable().finally(() => { pendingAttempt = null })

  async function retry() {
    busy.value = true
    busy.value = await attemptRestart()
  }

  // A device that is online already is never told when only the server comes back.
  const { resume } = useIntervalFn(attemptRestart, retryIntervalMs, { immediate: false })
  watch(trouble, resume, { once: true })
  useEventListener(window, 'online', () => { if (trouble.value) void retry() })

  return { trouble, busy, retry }
}
