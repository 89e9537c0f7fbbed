import type { Id } from '@contract/records'

/** A slow typist begins a search with each letter. Only one that stays the last for so long is taken outside. */
const pause = 800

/** Searches that wait, by session. Another server may have more; then outside is asked once too often. */
const waiting = new Map<Id, () => void>()

/** A session begins a search: what it has waited for is no longer wanted. */
export const cancelPendingSearch = (session: Id) => waiting.get(session)?.()

/** Waits a moment and tells whether the session has begun no other search meanwhile. */
export function survivesDebounce(session: Id): Promise<boolean> {
  cancelPendingSearch(session)
  return new Promise(resolve => {
    const end = (isLast: boolean) => {
      clearTimeout(timer)
      waiting.delete(session)
      resolve(isLast)
    }
    const timer = setTimeout(end, pause, true)
    waiting.set(session, () => end(false))
  })
}
