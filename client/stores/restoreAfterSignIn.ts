import type { Ref } from 'vue'
import type { Id } from '@contract/records'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

/**
 * A session may end from another device while its reader is writing here. What stood on the page is there again when
 * the same reader has signed in and opens it; until then the app remembers it, and nothing is stored.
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
