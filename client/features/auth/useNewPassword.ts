import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ApiError, isNetworkError } from '@/core/api'
import { call } from '@/core/call'
import { restoreRedirectForLogin } from '@/core/shareLinks'
import { dynamicKey, type MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useAction } from '@/stores/useAction'
import { isPasswordLongEnough } from './passwords'

const formErrorCodes = ['invalid_token', 'weak_password']

/** Sets a new password, using the token from an emailed link. */
export function useNewPassword() {
  const auth = useAuthStore()
  const token = tokenFromAddress()
  // If the app is about to reload the page, it needs the token again.
  const needsTokenAfterReload = auth.isReaderUnknown
  if (token && !needsTokenAfterReload) removeTokenFromAddress()
  const password = ref('')
  const done = ref(false)
  /** Whether a response was lost. The server may have saved the password, and then reports the link as expired. */
  const mayBeSaved = ref(false)
  const errorKey = ref<MessageKey | ''>('')

  const state = computed(() => {
    if (done.value) return 'done'
    if (errorKey.value === 'errors.invalid_token') return 'expired'
    return token ? 'form' : 'noToken'
  })

  const { busy, run: sendPassword } = useAction(
    () => call('POST /auth/password-reset/confirm', { body: { token, password: password.value } }),
    { onSuccess: handleSaved, handleError: handleSaveError },
  )

  function handleSaved() {
    done.value = true
    restoreRedirectForLogin()
  }

  /** Returns whether the form shows the error. */
  function handleSaveError(error: unknown): boolean {
    if (isNetworkError(error)) {
      mayBeSaved.value = true
      restoreRedirectForLogin()
    }
    const isShownInForm = error instanceof ApiError && formErrorCodes.includes(error.code)
    if (isShownInForm) errorKey.value = dynamicKey(`errors.${error.code}`)
    return isShownInForm
  }

  async function save() {
    errorKey.value = isPasswordLongEnough(password.value) ? '' : 'errors.weak_password'
    if (!errorKey.value) await sendPassword()
  }

  return { state, mayBeSaved, password, busy, errorKey, save, loginButtonProps: useLoginButton() }
}

/**
 * The login page redirects signed-in readers to home. So the button signs them out first, since the new password may be
 * somebody else's. If the server can't be reached, they stay signed in, because nobody could sign in then.
 */
function useLoginButton() {
  const auth = useAuthStore()
  const router = useRouter()
  const { busy, run: signOut } = useAction(async () => {
    await auth.sendSignOut()
    await auth.forgetSession()
  }, { onSuccess: () => router.push('/login') })

  return computed(() => auth.signedIn ? { busy: busy.value, onClick: () => signOut() } : { to: '/login' })
}

function tokenFromAddress(): string {
  const { token } = useRoute().query
  return typeof token === 'string' ? token : ''
}

/** Hides the token, so that nobody finds it on the screen, in the history or in a copied link. */
function removeTokenFromAddress() {
  const { path, query: { token: _, ...query }, hash } = useRoute()
  void useRouter().replace({ path, query, hash })
}
