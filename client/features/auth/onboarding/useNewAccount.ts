import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { ApiError, isNetworkError } from '@/core/api'
import { dynamicKey, type MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { isPasswordLongEnough } from '../passwords'
import { useOnboardingStore } from './draft'

type FieldName = 'username' | 'email' | 'password'
type AccountForm = Record<FieldName, string>

/** The form field to which each error code of the server belongs. */
const fieldByErrorCode: Record<string, FieldName> = {
  username_taken: 'username',
  invalid_username: 'username',
  email_taken: 'email',
  invalid_email: 'email',
  weak_password: 'password',
}

/** Creates an account, and saves the guest's onboarding answers in it. */
export function useNewAccount() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const onboarding = useOnboardingStore()
  const router = useRouter()
  const register = useRegistration()

  const form = ref<AccountForm>({ username: '', email: '', password: '' })
  const errors = ref<Partial<Record<FieldName, MessageKey>>>({})
  const busy = ref(false)

  // Clear the error of a field when its value changes.
  for (const field of ['username', 'email', 'password'] as const) {
    watch(() => form.value[field], () => { delete errors.value[field] })
  }

  async function create() {
    errors.value = {}
    if (!isPasswordLongEnough(form.value.password)) return showError(new ApiError(0, 'weak_password'))
    busy.value = true
    try {
      // The previous attempt may have created the account, but failed to open the next page.
      if (!auth.signedIn) await register(form.value)
      // Continue even if this fails: the next page sends the answers again.
      await onboarding.sendAnswers().catch(ui.apiError)
      await router.replace('/onboarding/import')
    } catch (error) {
      showError(error)
    } finally {
      busy.value = false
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

function useRegistration() {
  const auth = useAuthStore()
  const onboarding = useOnboardingStore()
  /** Whether a response was lost. If the username is taken now, it may be by this very account, so try to sign in. */
  let mayBeRegistered = false

  /** Stores all answers, including defaults that the guest has left unchanged. */
  const storeAllAnswers = () => onboarding.update(onboarding.draft)

  return async function register(form: AccountForm) {
    const username = form.username.trim().toLowerCase()
    const email = form.email.trim()
    const { password } = form
    storeAllAnswers()
    try {
      await auth.register({ email, username, displayName: username, password })
    } catch (registrationError) {
      mayBeRegistered ||= isNetworkError(registrationError)
      if (!mayBeRegistered) throw registrationError
      await auth.login(email, password).catch(() => { throw registrationError })
      onboarding.preferAccountAnswers()
    }
  }
}
