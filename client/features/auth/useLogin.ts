/*
 * Holds the state of a login form and signs the reader in through the auth store. After that, a
 * guest's leftover answers give way to the account's own, and the remembered page or a start page
 * opens. Wrong credentials set `errorKey` for the form, while other errors go to the UI store.
 */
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
  const errorKey = ref<MessageKey | ''>('')
  // Clear the error when the reader changes a field.
  watch([login, password], () => { errorKey.value = '' })

  async function signIn() {
    errorKey.value = ''
    busy.value = true
    try {
      const { settings } = await auth.login(login.value.trim(), password.value)
      // Compares with the account's settings, so it must follow the login.
      onboarding.preferAccountAnswers()
      const startPage = settings.onboarded ? '/home' : '/onboarding/import'
      await router.push(takeRedirect() ?? startPage)
    } catch (error) {
      if (isWrongCredentials(error)) errorKey.value = 'errors.invalid_credentials'
      else ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  return { login, password, busy, errorKey, signIn }
}

/**
 * A 401 counts as wrong credentials whatever its code.
 */
const isWrongCredentials = (error: unknown) =>
  error instanceof ApiError && (error.code === 'invalid_credentials' || error.status === 401)
