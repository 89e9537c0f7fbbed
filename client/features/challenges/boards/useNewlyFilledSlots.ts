import { shallowRef, watch } from 'vue'
import type { Challenge, ChallengeSlot, Id } from '@contract/records'
import { dayKey } from '@/utils/dates/days'

/** Filled slots of each board when the reader last saw it. */
const lastSeen = new Map<Id, ReadonlySet<string>>()

const filling = ({ key, book }: ChallengeSlot) => book && `${key} ${book.userBookId}`

/**
 * Returns the slots that were filled since the reader last saw the board, so that they can be animated. On the first
 * visit, these are the books that were finished today.
 */
export function useNewlyFilledSlots(challenge: () => Challenge) {
  const arrivals = shallowRef<ReadonlySet<string>>(new Set())

  watch(challenge, ({ id, slots }) => {
    const seen = lastSeen.get(id)
    const today = dayKey()
    const isNew = (slot: ChallengeSlot) => {
      const now = filling(slot)
      return now && (seen ? !seen.has(now) : slot.book?.finishedOn === today)
    }
    arrivals.value = new Set(slots.filter(isNew).map(({ key }) => key))
    lastSeen.set(id, new Set(slots.map(filling).filter(now => now !== null)))
  }, { immediate: true })

  return arrivals
}
