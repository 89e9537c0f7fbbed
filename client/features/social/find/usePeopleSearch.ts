import { useTimeoutFn, whenever } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import type { PersonMatch } from '@contract/records'
import { isNetworkError } from '@/core/api'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useReconnectStore } from '@/stores/reconnect'
import { useSocialStore } from '@/stores/social'

const pause = 250

/** Searches for people while a name is typed. */
export function usePeopleSearch() {
  const social = useSocialStore()
  const reconnect = useReconnectStore()
  const text = ref('')
  /** Null without a search. */
  const people = shallowRef<PersonMatch[] | null>(null)
  const startCall = latestOnly()
  let hasFailedOffline = false

  async function search(reportError: (fault: unknown) => unknown) {
    const isNewest = startCall()
    hasFailedOffline = false
    try {
      const answer = await call('GET /social/people', { query: { q: text.value.trim() } })
      if (isNewest()) people.value = answer
    } catch (error) {
      if (!isNewest()) return
      hasFailedOffline = isNetworkError(error)
      reportError(error)
    }
  }
  const { start, stop, isPending } = useTimeoutFn(() => search(social.error), pause, { immediate: false })

  // Repeat a failed search when there is a connection again.
  whenever(() => reconnect.mayRefetch, () => { if (hasFailedOffline) void search(ignoreApiError) })

  // Relations may have changed. While the reader types, the next search shows them.
  useLiveStream({ update: () => { if (people.value && !isPending.value) void search(ignoreApiError) } })

  watch(text, () => {
    // Discard the answer of an earlier search.
    startCall()
    hasFailedOffline = false
    stop()
    if (text.value.trim()) start()
    else people.value = null
  })

  return { text, people }
}
