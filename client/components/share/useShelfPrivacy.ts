import { onMounted, shallowRef } from 'vue'
import type { ShelfPrivacy, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { canShareFinished, shelfVisibilities } from './finishedBook'

/**
 * Whether a finished book may be shared, which depends on the privacy of the book and its shelves. The result is
 * undefined if the book isn't private, but the privacy of the shelves is still loading.
 */
export function useShelfPrivacy() {
  /** Undefined while the privacy is loading, and null if loading has failed. */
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
