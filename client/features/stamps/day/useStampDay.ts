import { computed, ref, watch } from 'vue'
import type { Day, Id, StampDay } from '@contract/records'
import { isNotFound } from '@/core/api'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useStampsStore } from '@/stores/stamps'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** A day of reading, and the book that its stamp stands for. */
export function useStampDay(date: Day, leave: () => void) {
  const stamps = useStampsStore()
  const library = useLibraryStore()
  const ui = useUiStore()
  const { value: day, load: ask } = serverRecord(() => stamps.day(date))
  const onCard = computed(() => stamps.months[date.slice(0, 7)]?.days.find(each => each.date === date))
  /** A free day, or one with too little reading, has no stamp that could stand for a book. */
  const hasStamp = computed(() => day.value
    ? day.value.kind !== null && day.value.kind !== 'freeze'
    : !onCard.value || onCard.value.state === 'stamp')
  /** How many books will be there to choose from, so that the sheet keeps room for them: those that lay open. */
  const expectedBookCount = computed(() => [...library.books.values()].filter(({ status, startedOn, finishedOn }) =>
    startedOn && startedOn <= date && (status === 'reading' || (finishedOn ?? '') >= date)).length || 1)
  const chosen = ref<Id | null>(null)

  const bookOf = (told: StampDay | null) => told?.userBookId ?? told?.candidates[0]?.userBookId ?? null

  watch(day, (told, before) => {
    const isThere = told?.candidates.some(({ userBookId }) => userBookId === chosen.value)
    if (!isThere || chosen.value === bookOf(before)) chosen.value = bookOf(told)
  })
  const load = () => ask().catch(ui.apiError)
  void load()

  const { busy, run: save } = useAction(async () => {
    if (!chosen.value) return
    await stamps.setDayBook(date, chosen.value)
    ui.toast('stampDay.saved', 'info')
  }, {
    onSuccess: leave,
    // The book has left the library on another device.
    handleError: error => { if (isNotFound(error)) void load() },
  })

  return { day, hasStamp, expectedBookCount, chosen, busy, save }
}
