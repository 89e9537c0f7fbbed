import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import type { Colour, Day, Id, UserBook } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { authorNames } from '@/utils/books/bookDisplay'
import { coverPalettes } from '@/utils/covers/coverPalettes'
import { formatDate, formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey, isInCurrentYear } from '@/utils/dates/days'

const strongColours = ['#B4213A', '#E08A3C', '#E6C24A', '#4F6B3A', '#2F5D7C', '#46233F']

/** Texts and actions in the sheet of a book. */
export function useBookPanel(source: MaybeRefOrGetter<UserBook>) {
  const { t, locale } = useTranslate()
  const library = useLibraryStore()
  const shelf = useShelfStore()
  const ui = useUiStore()

  const book = computed(() => toValue(source))

  const about = computed(() => {
    const { status, startedOn, finishedOn, createdAt } = book.value
    const author = authorNames(book.value.book)
    const datedLine = (key: 'readOn' | 'startedOn' | 'addedOn', day: Day) => {
      const date = (isInCurrentYear(day) ? formatDayMonth : formatDate)(day, locale.value)
      return author ? t(`kast.book.${key}`, { author, date }) : t(`kast.book.${key}NoAuthor`, { date })
    }
    if (status === 'read' && finishedOn) return datedLine('readOn', finishedOn)
    if (startedOn && (status === 'reading' || status === 'paused')) return datedLine('startedOn', startedOn)
    return datedLine('addedOn', dayKey(new Date(createdAt)))
  })

  const colours = computed(() => [...new Set([...coverPalettes[shelf.skin].slice(0, 10), ...strongColours])])

  const setColour = (coverColor: Colour | null) => library.patch(book.value.id, { coverColor }).catch(ui.apiError)

  const isPrivate = computed({
    get: () => book.value.private,
    set: hidden => void library.setPrivate(book.value, hidden).catch(ui.apiError),
  })

  const startingId = ref<Id | null>(null)
  const starting = computed(() => startingId.value === book.value.id)

  async function startReading() {
    const record = book.value
    startingId.value = record.id
    try {
      const { status } = await library.startReading(record)
      if (status === 'reading') ui.toast('kast.wheel.started', 'info', { title: record.book.title })
    } catch (error) {
      ui.apiError(error)
    } finally {
      if (startingId.value === record.id) startingId.value = null
    }
  }

  return { about, colours, setColour, isPrivate, starting, startReading }
}
