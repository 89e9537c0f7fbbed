import { isNotFound } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { retryWhenOnline } from './retryWhenOnline'

/** Sends sessions and progress that the server hasn't confirmed. */
export function sendUnsentReadings() {
  const auth = useAuthStore()
  const ui = useUiStore()

  retryWhenOnline(() => auth.me?.id, async id => {
    const { useLibraryStore } = await import('@/stores/library') // Guests don't need this code.
    for (const error of await useLibraryStore().sendUnsent(id)) {
      if (isNotFound(error)) ui.toast('session.bookGone')
      else ui.apiError(error)
    }
  })
}
