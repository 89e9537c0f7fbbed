import type { Id } from '@contract/records'

/** Slow typists start a search with each letter, so the outside catalogue is only searched after this pause. */
const debounceMs = 800

/** Functions that cancel the pending search of a session. Other servers have their own, so a search may run twice. */
const pendingSearches = new Map<Id, () => void>()

export const cancelPendingSearch = (session: Id) => pendingSearches.get(session)?.()

/** Waits for a pause in typing. Resolves to false if the session starts another search meanwhile. */
export function survivesDebounce(session: Id): Promise<boolean> {
  cancelPendingSearch(session)
  return new Promise(resolve => {
    const finishWaiting = (isLatestSearch: boolean) => {
      clearTimeout(timer)
      pendingSearches.delete(session)
      resolve(isLatestSearch)
    }
    const timer = setTimeout(() => finishWaiting(true), debounceMs)
    pendingSearches.set(session, () => finishWaiting(false))
  })
}
