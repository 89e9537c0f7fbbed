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

/** Chooses a new password with the token of a mailed link. */
export function useNewPassword() {
  const auth = useAuthStore()
  const router = useRouter()
  const token = takeTokenFromAddress(auth.isReaderUnknown)
  const password = ref('')
  const done = ref(false)
  /** An answer got lost: if the server took the password, the link is used up, and would be called expired. */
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
   * Whoever is signed in on this device may be somebody else, and would be sent to their own home instead. Without a
   * connection they stay: nobody could sign in.
   */
  const loginButtonProps = computed(() => auth.signedIn
    ? { busy: leaving.value, onClick: () => signOut() }
    : { to: '/login' })

  return { state, mayBeSaved, password, busy, errorKey, save, loginButtonProps }
}

/**
 * It must not stay where it can be read over a shoulder, in the history or in a copied address; only an app that is
 * about to start afresh needs it there once more.
 */
function takeTokenFromAddress(willReload: boolean): string {
  const { path, query: { token, ...query }, hash } = useRoute()
  if (typeof token !== 'string' || !token) return ''
  if (!willReload) void useRouter().replace({ path, query, hash })
  return token
}
