import { computed, ref, watch, type Ref } from 'vue'
import type { Day, Id, StampDay, UserBook } from '@contract/records'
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
  const cachedDay = computed(() => stamps.months[date.slice(0, 7)]?.days.find(cardDay => cardDay.date === date))
  /** Whether the reader can choose the book of the stamp. Days off and days with too little reading show no book. */
  const canChooseBook = computed(() => {
    if (!day.value) return !cachedDay.value || cachedDay.value.state === 'stamp'
    const isDayOff = day.value.kind === 'freeze'
    return day.value.kind !== null && !isDayOff
  })
  /** Number of books for which the sheet reserves space while it loads. */
  const expectedBookCount = computed(() =>
    [...library.books.values()].filter(book => wasBeingRead(book, date)).length || 1)

  const chosenBookId = useChosenBook(day)
  const load = () => loadOrThrow().catch(ui.apiError)
  void load()

  const { busy, run: save } = useAction(async () => {
    if (!chosenBookId.value) return
    await stamps.setDayBook(date, chosenBookId.value)
    ui.toast('stampDay.saved', 'info')
  }, {
    onSuccess: leave,
    // The book was removed on another device.
    handleError: error => { if (isNotFound(error)) void load() },
  })

  return { day, canChooseBook, expectedBookCount, chosenBookId, busy, save }
}

/** Book of the day's stamp. When the day is refetched, the reader's unsaved choice is kept. */
function useChosenBook(day: Ref<StampDay | null>) {
  const chosenBookId = ref<Id | null>(null)
  watch(day, (loadedDay, previousDay) => {
    const isAvailable = loadedDay?.candidates.some(({ userBookId }) => userBookId === chosenBookId.value)
    const isUnsavedChoice = chosenBookId.value !== defaultBookId(previousDay)
    if (!isAvailable || !isUnsavedChoice) chosenBookId.value = defaultBookId(loadedDay)
  })
  return chosenBookId
}

/** The saved book of the day's stamp, or the first suggestion. */
const defaultBookId = (day: StampDay | null): Id | null => day?.userBookId ?? day?.candidates[0]?.userBookId ?? null

function wasBeingRead({ status, startedOn, finishedOn }: UserBook, date: Day): boolean {
  const hadStarted = !!startedOn && startedOn <= date
  const wasUnfinished = status === 'reading' || (finishedOn ?? '') >= date
  return hadStarted && wasUnfinished
}
