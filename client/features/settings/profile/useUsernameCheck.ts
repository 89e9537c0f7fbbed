import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'

type UsernameStatus = 'idle' | 'checking' | 'free' | 'taken' | 'invalid'

/** Milliseconds without typing before the name is checked. */
const pause = 350

/** Checks while typing whether a username is available. */
export function useUsernameCheck(text: Ref<string>) {
  const auth = useAuthStore()
  const status = ref<UsernameStatus>('idle')
  /** Normalised name that is compared and sent. */
  const username = computed(() => text.value.trim().replace(/^@/, '').toLowerCase())

  const { start, stop } = useTimeoutFn(check, pause, { immediate: false })

  async function check() {
    const checkedName = username.value
    const result = await call('GET /auth/username-available', { query: { username: checkedName } })
      .then(({ valid, available }): UsernameStatus => {
        if (!valid) return 'invalid'
        return available ? 'free' : 'taken'
      })
      .catch((error): UsernameStatus => {
        ignoreApiError(error)
        return 'idle'
      })
    if (username.value === checkedName) status.value = result
  }

  // Also watch the saved username: once a name is saved, it is the reader's own and needs no check.
  watch([text, () => auth.me?.username], () => {
    stop()
    if (username.value === auth.me?.username) {
      status.value = 'idle'
      return
    }
    if (!username.value) {
      status.value = 'invalid'
      return
    }
    status.value = 'checking'
    start()
  })

  return { username, status }
}
