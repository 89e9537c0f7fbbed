import { useDocumentVisibility, useIntervalFn, useOnline } from '@vueuse/core'
import { watch } from 'vue'
import { isGone } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'

/** A network may be there before it works, and nobody tells when only the server comes back. */
const tryEvery = 10_000

/** Sends what was read and the server hasn't confirmed, as soon as there may be a connection again. */
export function unsentReadings() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const online = useOnline()
  const visibility = useDocumentVisibility()
  const reader = () => online.value && visibility.value === 'visible' ? auth.me?.id : undefined

  async function send() {
    const id = reader()
    if (!id) return
    const { useLibraryStore } = await import('@/stores/library') // Guests start without it.
    for (const refusal of await useLibraryStore().sendUnsent(id)) {
      if (isGone(refusal)) ui.toast('session.bookGone')
      else ui.apiError(refusal)
    }
  }
  watch(reader, send, { immediate: true })
  useIntervalFn(send, tryEvery)
}
