import type { Id } from '@contract/records'

/** A slow typist begins a search with each letter. Only one that stays the last for so long is taken outside. */
const debounceMs = 800

/** Searches that wait, by session. Another server may have more; then outside is asked once too often. */
const pendingSearches = new Map<Id, () => void>()

/** A session begins a search: what it has waited for is no longer wanted. */
export const cancelPendingSearch = (session: Id) => pendingSearches.get(session)?.()

/** Waits a moment and tells whether the session has begun no other search meanwhile. */
export function survivesDebounce(session: Id): Promise<boolean> {
  cancelPendingSearch(session)
  return new Promise(resolve => {
    const settle = (isLast: boolean) => {
      clearTimeout(timer)
      pendingSearches.delete(session)
      resolve(isLast)
    }
    const timer = setTimeout(settle, debounceMs, true)
    pendingSearches.set(session, () => settle(false))
  })
}
