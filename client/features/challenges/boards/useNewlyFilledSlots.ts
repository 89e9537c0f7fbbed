import { shallowRef, watch } from 'vue'
import type { Challenge, ChallengeSlot, Id } from '@contract/records'
import { dayKey } from '@/utils/dates/days'

/** Slots of each board with their books, as the reader last saw them. */
const seenPlacements = new Map<Id, ReadonlySet<string>>()

const placementOf = ({ key, book }: ChallengeSlot) => book && `${key} ${book.userBookId}`

/**
 * Returns the slots that were filled since the reader last saw the board, so that they can be animated. On the first
 * visit, returns the slots of books that were finished today.
 */
export function useNewlyFilledSlots(challenge: () => Challenge) {
  const newlyFilledKeys = shallowRef<ReadonlySet<string>>(new Set())

  watch(challenge, ({ id, slots }) => {
    const previousPlacements = seenPlacements.get(id)
    const isFirstVisit = !previousPlacements
    const isNewlyFilled = (slot: ChallengeSlot) => {
      const placement = placementOf(slot)
      if (!placement) return false
      const wasFinishedToday = slot.book?.finishedOn === dayKey()
      return isFirstVisit ? wasFinishedToday : !previousPlacements.has(placement)
    }
    newlyFilledKeys.value = new Set(slots.filter(isNewlyFilled).map(({ key }) => key))
    seenPlacements.set(id, new Set(slots.map(placementOf).filter(placement => placement !== null)))
  }, { immediate: true })

  return newlyFilledKeys
}
