import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ApiError, isNetworkError } from '@/core/api'
import { call } from '@/core/call'
import { restoreRedirect } from '@/core/shareLinks'
import { dynamicKey, type MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useAction } from '@/stores/useAction'
import { isPasswordLongEnough } from './passwords'

const formErrorCodes = ['invalid_token', 'weak_password']

/** Sets a new password, using the token from an emailed link. */
export function useNewPassword() {
  const auth = useAuthStore()
  const router = useRouter()
  const token = takeTokenFromAddress(auth.isReaderUnknown)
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

  const { busy, run } = useAction(
    () => call('POST /auth/password-reset/confirm', { body: { token, password: password.value } }),
    { onSuccess: showDone, handleError: showError },
  )

  function showDone() {
    done.value = true
    restoreRedirect()
  }

  function showError(error: unknown): boolean {
    if (isNetworkError(error)) {
      mayBeSaved.value = true
      restoreRedirect()
    }
    const isFormError = error instanceof ApiError && formErrorCodes.includes(error.code)
    if (isFormError) errorKey.value = dynamicKey(`errors.${error.code}`)
    return isFormError
  }

  async function save() {
    errorKey.value = isPasswordLongEnough(password.value) ? '' : 'errors.weak_password'
    if (!errorKey.value) await run()
  }

  const { busy: leaving, run: signOut } = useAction(async () => {
    await auth.sendSignOut()
    await auth.forgetSession()
  }, { onSuccess: () => router.push('/login') })
  /**
   * The login page redirects signed-in readers to home. So the button signs them out first, since the new password may
   * be somebody else's. If the server can't be reached, they stay signed in, because nobody could sign in then.
   */
  const loginButtonProps = computed(() => auth.signedIn
    ? { busy: leaving.value, onClick: () => signOut() }
    : { to: '/login' })

  return { state, mayBeSaved, password, busy, errorKey, save, loginButtonProps }
}

/**
 * Removes the token from the address, so that nobody finds it on the screen, in the history or in a copied link. If the
 * app is about to reload the page, the token stays, since the page needs it again.
 */
function takeTokenFromAddress(willReload: boolean): string {
  const { path, query: { token, ...query }, hash } = useRoute()
  if (typeof token !== 'string' || !token) return ''
  if (!willReload) void useRouter().replace({ path, query, hash })
  return token
}
