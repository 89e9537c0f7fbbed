import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'

type UsernameStatus = 'idle' | 'checking' | 'free' | 'taken' | 'invalid'

/** Time without typing before the name is checked. */
const checkDelayMs = 350

async function fetchUsernameStatus(username: string): Promise<UsernameStatus> {
  try {
    const { valid, available } = await call('GET /auth/username-available', { query: { username } })
    if (!valid) return 'invalid'
    return available ? 'free' : 'taken'
  } catch (error) {
    ignoreApiError(error)
    return 'idle'
  }
}

/** Checks while typing whether a username is available. */
export function useUsernameCheck(text: Ref<string>) {
  const auth = useAuthStore()
  const status = ref<UsernameStatus>('idle')
  /** Normalised name that is compared and sent. */
  const username = computed(() => text.value.trim().replace(/^@/, '').toLowerCase())

  const { start: startCheck, stop: stopCheck } = useTimeoutFn(async () => {
    const checkedName = username.value
    const checkedStatus = await fetchUsernameStatus(checkedName)
    if (username.value === checkedName) status.value = checkedStatus
  }, checkDelayMs, { immediate: false })

  // Also watch the saved username, because a name needs no check once it is saved.
  watch([text, () => auth.me?.username], () => {
    stopCheck()
    if (username.value === auth.me?.username) {
      status.value = 'idle'
    } else if (!username.value) {
      status.value = 'invalid'
    } else {
      status.value = 'checking'
      startCheck()
    }
  })

  return { username, status }
}
