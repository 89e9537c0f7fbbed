import { useDocumentVisibility, useIntervalFn, useOnline } from '@vueuse/core'
import { watch } from 'vue'

/** A network may be there before it works, and nobody tells when only the server comes back. */
const tryEvery = 10_000

/** For what the server doesn't know yet: tries to tell it as soon as there may be a connection again. */
export function retryWhenOnline<Due>(due: () => Due | false | undefined, send: (due: Due) => unknown) {
  const online = useOnline()
  const visibility = useDocumentVisibility()
  const dueNow = () => online.value && visibility.value === 'visible' && due()

  const attempt = () => {
    const now = dueNow()
    if (now) void send(now)
  }
  watch(dueNow, attempt, { immediate: true })
  useIntervalFn(attempt, tryEvery)
}
