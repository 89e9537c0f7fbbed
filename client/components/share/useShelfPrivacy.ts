import { onMounted, shallowRef } from 'vue'
import type { ShelfPrivacy, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { canShareFinished, shelfVisibilities } from './finishedBook'

/**
 * Whether a finished book may be offered for sharing: never before it is known who may see its shelves. Until then it
 * is undefined where it may still turn out so.
 */
export function useShelfPrivacy() {
  const privacy = shallowRef<ShelfPrivacy | null>()

  async function load() {
    privacy.value = await call('GET /privacy/shelves').catch(ignoreApiError) ?? privacy.value ?? null
  }
  onMounted(load)
  useAutoRefetch(load)

  function canShare(book: UserBook, shelfId?: string | null): boolean | undefined {
    if (privacy.value === null) return false
    const levels = privacy.value ? shelfVisibilities(privacy.value, book.status, shelfId) : []
    return canShareFinished(book, levels) && (privacy.value ? true : undefined)
  }

  return { canShare }
}
