import { ref, watch } from 'vue'
import type { Day, DayStamp } from '@contract/records'
import { useMotion } from '@/components/composables/useMotion'
import { useAuthStore } from '@/stores/auth'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { dayKey } from '@/utils/dates/days'
import { previousDay } from '@/utils/recaps/recap'

const storageKey = 'ruvo.lastStamp'
interface SeenStamp { reader: string, day: Day }

/** Day whose stamp is shown for the first time. Its animation plays once. */
export function useNewStamp(days: () => readonly DayStamp[]) {
  const reader = useAuthStore().me?.id ?? ''
  const motion = useMotion()
  const newStamp = ref<Day>()

  watch(days, () => {
    // Don't repeat the animation when the reader returns from another month.
    if (!days().some(({ date }) => date === newStamp.value)) newStamp.value = undefined
    const latest = days().findLast(({ state }) => state === 'stamp')?.date
    if (!latest || latest < previousDay(dayKey())) return
    const seen = readStoredJson<SeenStamp>(storageKey)
    if (seen?.reader === reader && seen.day >= latest) return
    writeStoredJson(storageKey, { reader, day: latest } satisfies SeenStamp)
    if (motion.value) newStamp.value = latest
  }, { immediate: true })

  return newStamp
}
