import { onMounted, shallowRef } from 'vue'
import type { ShelfPrivacy, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { canShareFinished, shelfVisibilities } from './finishedBook'

/** Loads the privacy of the shelves, since books on a private shelf may not be shared. */
export function useShelfPrivacy() {
  const privacy = shallowRef<ShelfPrivacy | 'loading' | 'failed'>('loading')

  async function load() {
    const loadedPrivacy = await call('GET /privacy/shelves').catch(ignoreApiError)
    if (loadedPrivacy) privacy.value = loadedPrivacy
    else if (privacy.value === 'loading') privacy.value = 'failed'
  }
  onMounted(load)
  useAutoRefetch(load)

  /** Whether a finished book may be shared. Undefined while this depends on shelves that are still loading. */
  function canShare(book: UserBook, shelfId?: string | null): boolean | undefined {
    if (privacy.value === 'failed') return false
    if (privacy.value === 'loading') {
      const isBookPrivate = !canShareFinished(book, [])
      return isBookPrivate ? false : undefined
    }
    return canShareFinished(book, shelfVisibilities(privacy.value, book.status, shelfId))
  }

  return { canShare }
}
