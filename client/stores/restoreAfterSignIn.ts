import type { Ref } from 'vue'
import type { Id } from '@contract/records'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

/**
 * Restores unsaved input if the session ended while the reader was writing, and the same reader signs in and opens the
 * page again. The input is kept in memory only.
 */
export function restoreAfterSignIn<Input>() {
  let unsaved: { readerId: Id, input: Input } | undefined

  return function restoreAndKeepInput(input: Ref<Input>) {
    const readerId = useAuthStore().me?.id
    const isSameReader = unsaved?.readerId === readerId
    if (unsaved && isSameReader) input.value = unsaved.input
    unsaved = undefined
    const keepInput = () => { if (readerId) unsaved = { readerId, input: input.value } }
    readerChanged.on(keepInput)
  }
}
