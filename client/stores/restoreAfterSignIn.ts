import type { Ref } from 'vue'
import type { Id } from '@contract/records'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

/**
 * A session may end from another device while its reader is writing here. What stood on the page is there again when
 * the same reader has signed in and opens it; until then the app remembers it, and nothing is stored.
 */
export function restoreAfterSignIn<Input>() {
  let left: { reader: Id, input: Input } | undefined

  return (input: Ref<Input>) => {
    const reader = useAuthStore().me?.id
    if (left && left.reader === reader) input.value = left.input
    left = undefined
    readerChanged.on(() => { if (reader) left = { reader, input: input.value } })
  }
}
