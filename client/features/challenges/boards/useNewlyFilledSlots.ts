import { shallowRef, watch } from 'vue'
import type { Challenge, ChallengeSlot, Id } from '@contract/records'
import { dayKey } from '@/utils/dates/days'

/** Filled slots of each board when the reader last saw it. */
const seenSlotsWithBooks = new Map<Id, ReadonlySet<string>>()

const slotWithBook = ({ key, book }: ChallengeSlot) => book && `${key} ${book.userBookId}`

/**
 * Returns the slots that were filled since the reader last saw the board, so that they can be animated. On the first
 * visit, these are the books that were finished today.
 */
export function useNewlyFilledSlots(challenge: () => Challenge) {
  const newlyFilled = shallowRef<ReadonlySet<string>>(new Set())

  watch(challenge, ({ id, slots }) => {
    const seenBefore = seenSlotsWithBooks.get(id)
    const today = dayKey()
    const isNewlyFilled = (slot: ChallengeSlot) => {
      const current = slotWithBook(slot)
      if (!current) return false
      return seenBefore ? !seenBefore.has(current) : slot.book?.finishedOn === today
    }
    newlyFilled.value = new Set(slots.filter(isNewlyFilled).map(({ key }) => key))
    seenSlotsWithBooks.set(id, new Set(slots.map(slotWithBook).filter(current => current !== null)))
  }, { immediate: true })

  return newlyFilled
}
