import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { ApiError, isNetworkError } from '@/core/api'
import { dynamicKey, type MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { isPasswordLongEnough } from '../passwords'
import { useOnboardingStore } from './draft'

type FieldName = 'username' | 'email' | 'password'

/** The field that each refusal of the server is about. */
const fieldByErrorCode: Record<string, FieldName> = {
  username_taken: 'username',
  invalid_username: 'username',
  email_taken: 'email',
  invalid_email: 'email',
  weak_password: 'password',
}

/** Makes the account, and gives it what the guest has answered on the way. */
export function useNewAccount() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const onboarding = useOnboardingStore()
  const router = useRouter()

  const form = ref<Record<FieldName, string>>({ username: '', email: '', password: '' })
  const errors = ref<Partial<Record<FieldName, MessageKey>>>({})
  const busy = ref(false)

  // What is being mended is no longer wrong.
  for (const field of ['username', 'email', 'password'] as const) {
    watch(() => form.value[field], () => { delete errors.value[field] })
  }

  async function create() {
    errors.value = {}
    if (!isPasswordLongEnough(form.value.password)) return showError(new ApiError(0, 'weak_password'))
    busy.value = true
    try {
      // The account may be there since the last press, and only the next page have been missing.
      if (!auth.signedIn) await register()
      // The account is there whether or not they arrive: what got lost is sent again from the next page on.
      await onboarding.sendAnswers().catch(ui.apiError)
      await router.replace('/onboarding/import')
    } catch (error) {
      showError(error)
    } finally {
      busy.value = false
    }
  }

  /** An answer got lost: the account may be there already, and its name taken by nobody else. */
  let mayBeRegistered = false

  async function register() {
    const username = form.value.username.trim().toLowerCase()
    const email = form.value.email.trim()
    const { password } = form.value
    // What was left as it is, is an answer, too.
    onboarding.update(onboarding.draft)
    try {
      await auth.register({ email, username, displayName: username, password })
    } catch (error) {
      mayBeRegistered ||= isNetworkError(error)
      if (!mayBeRegistered) throw error
      await auth.login(email, password).catch(() => { throw error })
      onboarding.discardGuestAnswers()
    }
  }

  function showError(error: unknown) {
    const code = error instanceof ApiError ? error.code : 'unknown'
    const field = fieldByErrorCode[code]
    if (field) errors.value = { [field]: dynamicKey(`errors.${code}`) }
    else ui.apiError(error)
  }

  return { form, errors, busy, create }
}
