import { onMounted, shallowRef } from 'vue'
import type { ShelfPrivacy, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { canShareFinished, shelfVisibilities } from './finishedBook'

/**
 * Whether a finished book may be shared, which depends on the privacy of its shelves. The result is undefined while
 * that is loading and the book itself would allow it.
 */
export function useShelfPrivacy() {
  /** Undefined while it loads, and null if that has failed. */
  const privacy = shallowRef<ShelfPrivacy | null>()

  async function load() {
    const loadedPrivacy = await call('GET /privacy/shelves').catch(ignoreApiError)
    privacy.value = loadedPrivacy ?? privacy.value ?? null
  }
  onMounted(load)
  useAutoRefetch(load)

  function canShare(book: UserBook, shelfId?: string | null): boolean | undefined {
    const hasFailed = privacy.value === null
    if (hasFailed) return false
    if (privacy.value) return canShareFinished(book, shelfVisibilities(privacy.value, book.status, shelfId))
    const isBookShareable = canShareFinished(book, [])
    return isBookShareable ? undefined : false // Undefined, since the shelves are still loading.
  }

  return { canShare }
}
