import { useDocumentVisibility, useOnline } from '@vueuse/core'
import { watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'

/** Sends reading sessions that the server hasn't confirmed, whenever there may be a connection again. */
export function unsentSessions() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const online = useOnline()
  const visibility = useDocumentVisibility()

  const reader = () => online.value && visibility.value === 'visible' ? auth.me?.id : undefined
  watch(reader, async id => {
    if (!id) return
    const lost = await useLibraryStore().sendUnsentSessions(id)
    if (lost.length) ui.toast('session.bookGone')
  }, { immediate: true })
}
