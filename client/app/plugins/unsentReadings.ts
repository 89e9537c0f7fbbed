import { isGone } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { atEveryChance } from './atEveryChance'

/** Sends what was read and the server hasn't confirmed. */
export function unsentReadings() {
  const auth = useAuthStore()
  const ui = useUiStore()

  atEveryChance(() => auth.me?.id, async id => {
    const { useLibraryStore } = await import('@/stores/library') // Guests start without it.
    for (const refusal of await useLibraryStore().sendUnsent(id)) {
      if (isGone(refusal)) ui.toast('session.bookGone')
      else ui.apiError(refusal)
    }
  })
}
