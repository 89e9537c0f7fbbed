/*
 * Provides the texts and actions for the book in a panel, given as a value, a ref or a getter. The
 * texts derive from the current book, while changes go through the library store, and their
 * failures end in `ui.apiError`. Starting a book also tracks which book is pending, because the
 * panel may have moved on when the response comes.
 */
import { computed, ref, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import type { Colour, Day, Id, UserBook } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { authorNames } from '@/utils/books/bookDisplay'
import { coverPalettes } from '@/utils/covers/coverPalettes'
import { formatDate, formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey, isInCurrentYear } from '@/utils/dates/days'

const maxSkinColours = 10
const strongColours = ['#B4213A', '#E08A3C', '#E6C24A', '#4F6B3A', '#2F5D7C', '#46233F']

/** Texts and actions in the panel of a book. */
export function useBookPanel(source: MaybeRefOrGetter<UserBook>) {
  const library = useLibraryStore()
  const shelf = useShelfStore()
  const ui = useUiStore()

  const book = computed(() => toValue(source))
  const authorAndDate = useAuthorAndDate(book)

  const colours = computed(() => {
    const skinColours = coverPalettes[shelf.skin].slice(0, maxSkinColours)
    // The set drops repeated colours and keeps the first occurrence, so those of the skin lead.
    // With at most 10 of them and 6 strong ones, the list has at most 16 entries.
    return [...new Set([...skinColours, ...strongColours])]
  })
  const setColour = (coverColor: Colour | null) => library.patch(book.value.id, { coverColor }).catch(ui.apiError)

  const isPrivate = computed({
    get: () => book.value.private,
    set: newValue => void library.setPrivate(book.value, newValue).catch(ui.apiError),
  })

  return { authorAndDate, colours, setColour, isPrivate, ...useStartReading(book) }
}

/** Line with the authors and the date on which the reader finished, started or added the book. */
function useAuthorAndDate(book: Readonly<Ref<UserBook>>) {
  const { t, locale } = useTranslate()

  function datedLine(key: 'readOn' | 'startedOn' | 'addedOn', day: Day): string {
    const author = authorNames(book.value.book)
    const date = isInCurrentYear(day) ? formatDayMonth(day, locale.value) : formatDate(day, locale.value)
    return author ? t(`kast.book.${key}`, { author, date }) : t(`kast.book.${key}NoAuthor`, { date })
  }

  return computed(() => {
    const { status, startedOn, finishedOn, createdAt } = book.value
    // A book that is read but has no finish date passes both conditions by and shows the day it
    // was added.
    if (status === 'read' && finishedOn) return datedLine('readOn', finishedOn)
    const isStarted = status === 'reading' || status === 'paused'
    if (isStarted && startedOn) return datedLine('startedOn', startedOn)
    return datedLine('addedOn', dayKey(new Date(createdAt)))
  })
}

function useStartReading(book: Readonly<Ref<UserBook>>) {
  const library = useLibraryStore()
  const ui = useUiStore()

  const startingId = ref<Id | null>(null)
  /** Whether the current book is being started. The panel may show another book before the response arrives. */
  const starting = computed(() => startingId.value === book.value.id)

  async function startReading() {
    const startedBook = book.value
    startingId.value = startedBook.id
    try {
      const { status } = await library.startReading(startedBook)
      // The store may return a book that isn't being read, such as one already finished on another
      // device, and then no toast appears.
      if (status === 'reading') ui.toast('kast.wheel.started', 'info', { title: startedBook.book.title })
    } catch (error) {
      ui.apiError(error)
    } finally {
      // If book B was started while A was pending, the id is B's by now, and the end of A mustn't
      // clear it.
      if (startingId.value === startedBook.id) startingId.value = null
    }
  }

  return { starting, startReading }
}
