import { useEventListener, useIntervalFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { launchOutcome, type LaunchFailure } from './gate'

const retryIntervalMs = 10_000

/** Reloads the app after a failed launch, as soon as the server can be reached. */
export function useLaunchRetry() {
  const auth = useAuthStore()
  const launchFailure = ref<LaunchFailure | null>(null)
  /** Whether a visible retry is pending. */
  const busy = ref(false)
  let pendingAttempt: Promise<boolean> | null = null

  async function restartIfReachable(): Promise<boolean> {
    try {
      await auth.refetch()
      window.location.reload()
      return true
    } catch (error) {
      launchFailure.value = launchOutcome(error, navigator.onLine)
      return false
    }
  }

  const attemptRestart = () => pendingAttempt ??= restartIfReachable().finally(() => { pendingAttempt = null })

  async function retry() {
    busy.value = true
    const isRestarting = await attemptRestart()
    busy.value = isRestarting
  }

  // No event fires when only the server is back, so retry regularly.
  const { resume } = useIntervalFn(attemptRestart, retryIntervalMs, { immediate: false })
  watch(launchFailure, resume, { once: true })
  useEventListener(window, 'online', () => { if (launchFailure.value) void retry() })

  return { launchFailure, busy, retry }
}
