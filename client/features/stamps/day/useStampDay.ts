import { ref, shallowRef } from 'vue'
import type { Day, Id, StampDay } from '@contract/records'
import { useKeptFresh } from '@/components/composables/useDayTime'
import { isGone } from '@/core/api'
import { useStampsStore } from '@/stores/stamps'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** A day of reading, and the book that its stamp stands for. */
export function useStampDay(date: Day, leave: () => void) {
  const stamps = useStampsStore()
  const ui = useUiStore()
  const day = shallowRef<StampDay | null>(null)
  const chosen = ref<Id | null>(null)

  const bookOf = (told: StampDay | null) => told?.userBookId ?? told?.candidates[0]?.userBookId ?? null

  async function ask() {
    const told = await stamps.day(date)
    const isThere = told.candidates.some(({ userBookId }) => userBookId === chosen.value)
    if (!isThere || chosen.value === bookOf(day.value)) chosen.value = bookOf(told)
    day.value = told
  }
  const load = () => ask().catch(ui.apiError)
  void load()
  useKeptFresh(ask)

  const { busy, run: save } = useAction(async () => {
    if (!chosen.value) return
    await stamps.setDayBook(date, chosen.value)
    ui.toast('stampDay.saved', 'info')
  }, {
    done: leave,
    // The book has left the library on another device.
    explain: error => { if (isGone(error)) void load() },
  })

  return { day, chosen, busy, save }
}
