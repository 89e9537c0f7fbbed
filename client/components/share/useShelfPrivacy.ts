import { onMounted, shallowRef } from 'vue'
import type { ShelfPrivacy, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
import { canShareFinished, shelfVisibilities } from './finishedBook'

/** Whether a finished book may be offered for sharing: never before it is known who may see its shelves. */
export function useShelfPrivacy() {
  const privacy = shallowRef<ShelfPrivacy | null>(null)

  onMounted(async () => {
    privacy.value = await call('GET /privacy/shelves').catch(ignoreRefusal) ?? null
  })

  const canShare = (book: UserBook, shelfId?: string | null) => privacy.value !== null
    && canShareFinished(book, shelfVisibilities(privacy.value, book.status, shelfId))

  return { canShare }
}
