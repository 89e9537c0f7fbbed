import { useDocumentVisibility, useIntervalFn, useOnline } from '@vueuse/core'
import { watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'

/** A network may be there before it works, and nobody tells when only the server comes back. */
const tryEvery = 10_000

/** Sends reading sessions that the server hasn't confirmed, as soon as there may be a connection again. */
export function unsentSessions() {
  const auth = useAuthStore()
  const online = useOnline()
  const visibility = useDocumentVisibility()
  const reader = () => online.value && visibility.value === 'visible' ? auth.me?.id : undefined

  async function send() {
    const id = reader()
    if (!id) return
    const { useLibraryStore } = await import('@/stores/library') // Guests start without it.
    const lost = await useLibraryStore().sendUnsentSessions(id)
    if (lost.length) useUiStore().toast('session.bookGone')
  }
  watch(reader, send, { immediate: true })
  useIntervalFn(send, tryEvery)
}
