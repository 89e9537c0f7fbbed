/*
 * Turns typed text into people searches. Each change of the text discards the running search and
 * restarts the pause, so a call is made once typing rests for 250 ms. Reconnecting and live
 * updates repeat the search without reporting errors.
 */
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

const typingPauseMs = 250

/** Searches for people while a name is typed. */
export function usePeopleSearch() {
  const social = useSocialStore()
  const reconnect = useReconnectStore()
  const searchText = ref('')
  /** Null without a search. */
  const searchResults = shallowRef<PersonMatch[] | null>(null)
  const startCall = latestOnly()
  let hasFailedOffline = false

  async function search(reportError: (error: unknown) => unknown) {
    // A slow answer for "an" can't replace the results for "ana", because the later call makes the
    // earlier one outdated.
    const isNewest = startCall()
    hasFailedOffline = false
    try {
      const matches = await call('GET /social/people', { query: { q: searchText.value.trim() } })
      if (isNewest()) searchResults.value = matches
    } catch (error) {
      if (!isNewest()) return
      // Set only by the newest search, so a reconnect never repeats one whose text has changed
      // since.
      hasFailedOffline = isNetworkError(error)
      reportError(error)
    }
  }
  const { start: searchAfterPause, stop: cancelSearch, isPending: isTyping } = useTimeoutFn(
    () => search(social.error), typingPauseMs, { immediate: false },
  )

  // Repeat a failed search when there is a connection again.
  whenever(() => reconnect.mayRefetch, () => { if (hasFailedOffline) void search(ignoreApiError) })

  // Relations may have changed. While the reader types, the next search shows them.
  useLiveStream({ update: () => { if (searchResults.value && !isTyping.value) void search(ignoreApiError) } })

  // Takes a new turn without sending anything. Otherwise a late answer could fill the results
  // again after the field was emptied.
  const ignorePendingSearch = () => { startCall() }
  watch(searchText, () => {
    ignorePendingSearch()
    hasFailedOffline = false
    cancelSearch()
    if (searchText.value.trim()) searchAfterPause()
    else searchResults.value = null
  })

  return { searchText, searchResults }
}
