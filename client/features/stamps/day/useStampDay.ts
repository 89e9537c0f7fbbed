import { computed, ref, watch } from 'vue'
import type { Day, Id, StampDay } from '@contract/records'
import { isNotFound } from '@/core/api'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useStampsStore } from '@/stores/stamps'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** Details of a day, and the choice of the book for its stamp. */
export function useStampDay(date: Day, leave: () => void) {
  const stamps = useStampsStore()
  const library = useLibraryStore()
  const ui = useUiStore()
  const { value: day, load: loadOrThrow } = serverRecord(() => stamps.day(date))
  const onCard = computed(() => stamps.months[date.slice(0, 7)]?.days.find(each => each.date === date))
  /** Days off and days with too little reading have no stamp, and so no book to choose. */
  const hasStamp = computed(() => day.value
    ? day.value.kind !== null && day.value.kind !== 'freeze'
    : !onCard.value || onCard.value.state === 'stamp')
  /** Number of books being read that day. The sheet reserves space for them while it loads. */
  const expectedBookCount = computed(() => [...library.books.values()].filter(({ status, startedOn, finishedOn }) =>
    startedOn && startedOn <= date && (status === 'reading' || (finishedOn ?? '') >= date)).length || 1)
  const chosen = ref<Id | null>(null)

  const bookOf = (told: StampDay | null) => told?.userBookId ?? told?.candidates[0]?.userBookId ?? null

  watch(day, (told, before) => {
    const isThere = told?.candidates.some(({ userBookId }) => userBookId === chosen.value)
    if (!isThere || chosen.value === bookOf(before)) chosen.value = bookOf(told)
  })
  const load = () => loadOrThrow().catch(ui.apiError)
  void load()

  const { busy, run: save } = useAction(async () => {
    if (!chosen.value) return
    await stamps.setDayBook(date, chosen.value)
    ui.toast('stampDay.saved', 'info')
  }, {
    onSuccess: leave,
    // The book was removed on another device.
    handleError: error => { if (isNotFound(error)) void load() },
  })

  return { day, hasStamp, expectedBookCount, chosen, busy, save }
}
