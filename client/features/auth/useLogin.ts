import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { ApiError } from '@/core/api'
import { takeRedirect } from '@/core/shareLinks'
import type { MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { useOnboardingStore } from './onboarding/draft'

export function useLogin() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const onboarding = useOnboardingStore()
  const router = useRouter()

  const login = ref('')
  const password = ref('')
  const busy = ref(false)
  const error = ref<MessageKey | ''>('')
  // What is being mended is no longer wrong.
  watch([login, password], () => { error.value = '' })

  async function signIn() {
    error.value = ''
    busy.value = true
    try {
      const { settings } = await auth.login(login.value.trim(), password.value)
      onboarding.discardGuestAnswers()
      await router.push(takeRedirect() ?? (settings.onboarded ? '/home' : '/onboarding/import'))
    } catch (fault) {
      if (isRefusal(fault)) error.value = 'errors.invalid_credentials'
      else ui.apiError(fault)
    } finally {
      busy.value = false
    }
  }

  return { login, password, busy, error, signIn }
}

const isRefusal = (error: unknown) =>
  error instanceof ApiError && (error.code === 'invalid_credentials' || error.status === 401)
