import type { Ref } from 'vue'
import type { Id } from '@contract/records'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

/**
 * Restores unsaved input if the session ended while the reader was writing, and the same reader signs in and opens the
 * page again. The input is kept in memory only.
 */
export function restoreAfterSignIn<Input>() {
  let saved: { readerId: Id, input: Input } | undefined

  return (input: Ref<Input>) => {
    const readerId = useAuthStore().me?.id
    if (saved && saved.readerId === readerId) input.value = saved.input
    saved = undefined
    readerChanged.on(() => { if (readerId) saved = { readerId, input: input.value } })
  }
}
