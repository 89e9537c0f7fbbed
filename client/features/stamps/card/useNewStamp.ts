/*
 * Decides which stamp, if any, should be animated on the card. Whenever the shown days change, the
 * latest stamp is compared with today's date and with the last one stored in the browser. A new
 * one is stored first and then returned through a ref, until its day is no longer shown.
 */
import { ref, watch } from 'vue'
import type { Day, DayStamp, Id } from '@contract/records'
import { useMotion } from '@/components/composables/useMotion'
import { useAuthStore } from '@/stores/auth'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { dayKey } from '@/utils/dates/days'
import { previousDay } from '@/utils/recaps/recap'

const storageKey = 'ruvo.lastStamp'
interface SeenStamp { reader: string, day: Day }

/** Day whose stamp is shown for the first time. Its animation plays once. */
export function useNewStamp(days: () => readonly DayStamp[]) {
  const readerId = useAuthStore().me?.id ?? ''
  const allowsMotion = useMotion()
  const newStamp = ref<Day>()

  watch(days, shownDays => {
    // Don't repeat the animation when the reader returns from another month.
    const isStillShown = shownDays.some(({ date }) => date === newStamp.value)
    if (!isStillShown) newStamp.value = undefined

    // Searches from the end, so the days must be in ascending order.
    const latestStamp = shownDays.findLast(({ state }) => state === 'stamp')?.date
    const isRecent = latestStamp && latestStamp >= previousDay(dayKey())
    if (!isRecent || wasSeen(readerId, latestStamp)) return
    // Stored even if motion is off, so turning it on later doesn't animate an old stamp.
    writeStoredJson(storageKey, { reader: readerId, day: latestStamp } satisfies SeenStamp)
    if (allowsMotion.value) newStamp.value = latestStamp
  }, { immediate: true })

  return newStamp
}

function wasSeen(readerId: Id, day: Day): boolean {
  const lastSeen = readStoredJson<SeenStamp>(storageKey)
  // Earlier days count as seen too: after 9 March, a stamp of 8 March doesn't play. There is one
  // record per browser, so another reader's record doesn't count.
  return lastSeen?.reader === readerId && lastSeen.day >= day
}
