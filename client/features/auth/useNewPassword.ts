import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ApiError, apiRequest } from '@/core/api'
import { freeKey, type MessageKey } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { isPasswordLongEnough } from './passwords'

const errorsOfForm = ['invalid_token', 'weak_password']

/** Chooses a new password with the token of a mailed link. */
export function useNewPassword() {
  const ui = useUiStore()
  const token = takeTokenFromAddress()
  const password = ref('')
  const busy = ref(false)
  const done = ref(false)
  const error = ref<MessageKey | ''>('')

  const state = computed(() => {
    if (done.value) return 'done'
    return token ? 'form' : 'noToken'
  })

  async function save() {
    error.value = isPasswordLongEnough(password.value) ? '' : 'errors.weak_password'
    if (error.value) return
    busy.value = true
    try {
      await apiRequest('/auth/password-reset/confirm', { method: 'POST', body: { token, password: password.value } })
      done.value = true
    } catch (fault) {
      if (fault instanceof ApiError && errorsOfForm.includes(fault.code)) error.value = freeKey(`errors.${fault.code}`)
      else ui.apiError(fault)
    } finally {
      busy.value = false
    }
  }

  return { state, password, busy, error, save }
}

/** It must not stay where it can be read over a shoulder, in the history or in a copied address. */
function takeTokenFromAddress(): string {
  const { path, query: { token, ...query }, hash } = useRoute()
  if (typeof token !== 'string' || !token) return ''
  void useRouter().replace({ path, query, hash })
  return token
}
