/*
 * Holds the state of the account page: the input fields, the open sheet, and the security data and
 * sessions from the server. The actions run through one shared `run`, which remembers the sheet
 * they started from, and each returns the key of the message to show. After a success the sheet
 * closes and the data is loaded again. An error that the reader can correct appears in the sheet
 * if it is still open.
 */
import { ref, shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { AccountSecurity, LoginSession } from '@contract/records'
import { ApiError, isNetworkError } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { dynamicKey, type MessageKey } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

export type AccountSheet = 'email' | 'password' | 'revoke' | 'delete'

/** Error codes that the reader can correct in the open sheet. */
const correctableErrors = ['wrong_password', 'weak_password', 'email_taken', 'invalid_email']

/** E-mail address, password and sessions of the reader, and the deletion of the account. */
export function useAccount() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const router = useRouter()

  const email = ref(auth.me?.email ?? '')
  // Follow a change from another device, unless the reader is typing an e-mail address.
  watch(() => auth.me?.email, (newEmail = '', oldEmail) => { if (email.value === oldEmail) email.value = newEmail })
  const password = ref('')
  const newPassword = ref('')
  const inputError = shallowRef<{ code: string, text: MessageKey }>()

  const sheet = ref<AccountSheet | null>(null)
  const sessionToRevoke = shallowRef<LoginSession>()
  const { value: security, load: loadSecurity } = serverRecord(() => call('GET /me/security'))
  const { value: sessions, load: loadSessions } = serverRecord(() => call('GET /me/sessions'))
  const load = () => Promise.all([loadSecurity(), loadSessions()]).catch(ui.apiError)

  function open(newSheet: AccountSheet, session?: LoginSession) {
    // Passwords and errors must not carry over from one sheet to the next. The session is replaced
    // too, and is undefined for sheets that don't need one.
    password.value = newPassword.value = ''
    inputError.value = undefined
    sessionToRevoke.value = session
    sheet.value = newSheet
  }
  const close = () => { sheet.value = null }

  /** Sheet that started the running action. A sheet opened since then must stay open. */
  let sendingSheet: AccountSheet | null = null
  const { busy, run } = useAction(async (send: () => Promise<MessageKey>) => {
    // Has to be stored before the request starts, since the reader can close the sheet or open
    // another one while waiting.
    sendingSheet = sheet.value
    inputError.value = undefined
    return send()
  }, {
    onSuccess: async message => {
      if (sheet.value === sendingSheet) close()
      ui.toast(message, 'info')
      // Deleting the account ends the session, and without one the security data can't be loaded.
      // The reader goes to the welcome page instead.
      if (auth.signedIn) await load()
      else await router.push('/welcome')
    },
    handleError(error) {
      const isCorrectable = error instanceof ApiError && correctableErrors.includes(error.code)
      // An error for a sheet that is no longer open has no field to appear at, so it isn't handled
      // here.
      if (!isCorrectable || sheet.value !== sendingSheet) return false
      inputError.value = { code: error.code, text: dynamicKey(`errors.${error.code}`) }
      return true
    },
  })

  const changeEmail = () => run(async () => {
    const body = { email: email.value.trim(), password: password.value }
    const me = await auth.updateMeFrom(call('POST /me/email', { body }))
    // Shows the address as the server returned it. The watcher above can't be relied on for this,
    // as it leaves a field alone that differs from the old address.
    email.value = me.email
    return 'account.emailChanged'
  })

  /** Password change whose response got lost. If it was saved, a retry fails because the old password is wrong now. */
  let unconfirmedChange: { password: string, securityBefore?: AccountSecurity | null } | undefined
  const changePassword = () => run(async () => {
    const body = { currentPassword: password.value, newPassword: newPassword.value }
    // Counts as a retry only with the same new password. A different one is a new change, with its
    // own state from before.
    const isRetry = unconfirmedChange?.password === body.newPassword
    // A retry keeps the state from before the first attempt. The current one may have been
    // reloaded since, and would then already contain the change.
    const securityBefore = isRetry ? unconfirmedChange?.securityBefore : security.value
    await call('POST /me/password', { body }).catch(async error => {
      const isResponseLost = isNetworkError(error)
      if (isResponseLost) unconfirmedChange = { password: body.newPassword, securityBefore }
      const mayBeSaved = isResponseLost || isRetry
      // Say the first request changes the password but its answer is lost, and the check fails as
      // well. The retry is then refused because of the old password, but `passwordChangedAt`
      // differs from the stored value, so it ends as a success. Other errors are thrown without a
      // check.
      const wasSaved = mayBeSaved && await isPasswordChanged(securityBefore)
      if (!wasSaved) throw error
    })
    // Reached after a normal answer and after a confirmed change, so the next change starts
    // afresh.
    unconfirmedChange = undefined
    return 'account.passwordChanged'
  })
  async function isPasswordChanged(securityBefore: AccountSecurity | null | undefined) {
    const securityNow = await call('GET /me/security').catch(ignoreApiError)
    // Without both states nothing can be compared. The change then counts as not saved, and the
    // reader sees the original error.
    if (!securityNow || !securityBefore) return false
    return securityNow.passwordChangedAt !== securityBefore.passwordChangedAt
  }

  const revoke = () => run(async () => {
    if (sessionToRevoke.value) await call('DELETE /me/sessions/:id', { params: { id: sessionToRevoke.value.id } })
    return 'account.revoked'
  })
  const revokeOthers = () => run(async () => {
    await call('DELETE /me/sessions')
    return 'account.revokedOthers'
  })
  const deleteAccount = () => run(async () => {
    // A wrong password is one of the correctable errors, so it is shown in the sheet and the
    // reader can try again.
    await auth.deleteAccount(password.value)
    return 'account.deleted'
  })

  return {
    email, password, newPassword, inputError, sheet, sessionToRevoke, security, sessions, busy,
    load, open, close, changeEmail, changePassword, revoke, revokeOthers, deleteAccount,
  }
}

/**
 * Derived from the composable, so components that receive the account as a whole stay in step with
 * what it returns.
 */
export type Account = ReturnType<typeof useAccount>
