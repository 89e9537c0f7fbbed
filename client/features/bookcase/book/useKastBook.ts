/*
 * Backs the sheet of a book with optimistic changes. A new cover colour or privacy shows at once
 * and is then sent through a queue that takes one request at a time, while a sequencer carries
 * unfinished changes over to a reloaded record. Both belong to the book on show and are replaced
 * when another one takes its place. Starting a book bypasses them and goes through the library
 * store.
 */
import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { Colour, Day, Id, UserBook } from '@contract/records'
import { apiRequest } from '@/core/api'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { useTranslate } from '@/i18n'
import { booksChanged } from '@/stores/channel'
import { useLibraryStore } from '@/stores/library'
import { useShelfStore } from '@/stores/shelf'
import { useUiStore } from '@/stores/ui'
import { authorNames } from '@/utils/books/books'
import { coverPalettes } from '@/utils/covers/coverPalettes'
import { formatDayMonth } from '@/utils/dates/dateTexts'

const strongColours = ['#B4213A', '#E08A3C', '#E6C24A', '#4F6B3A', '#2F5D7C', '#46233F']

/** What the sheet of a book says about it, and changes. The record itself is changed, so that its spine follows. */
export function useKastBook(source: MaybeRefOrGetter<UserBook>) {
  const { t, locale } = useTranslate()
  const library = useLibraryStore()
  const shelf = useShelfStore()
  const ui = useUiStore()

  const book = computed(() => toValue(source))

  const about = computed(() => {
    const { status, startedOn, finishedOn, createdAt } = book.value
    const told = (key: 'readOn' | 'startedOn' | 'addedOn', day: Day) =>
      t(`kast.book.${key}`, { author: authorNames(book.value.book), date: formatDayMonth(day, locale.value) })
    if (status === 'read' && finishedOn) return told('readOn', finishedOn)
    if (startedOn && (status === 'reading' || status === 'paused')) return told('startedOn', startedOn)
    // Cuts the day from the timestamp: `2026-01-01T12:00:00Z` gives `2026-01-01`.
    return told('addedOn', createdAt.slice(0, 10))
  })

  const colours = computed(() => [...new Set([...coverPalettes[shelf.skin].slice(0, 10), ...strongColours])])

  let inOrder = oneByOne()
  let changes = new OptimisticSequencer<UserBook>()
  watch(book, (next, before) => {
    if (next.id === before.id) {
      // Its shelf was loaded again, perhaps without what is being changed.
      Object.assign(next, changes.refresh(before, next))
    } else {
      // The other book gets a queue of its own, so its changes don't wait for requests of the one
      // before.
      inOrder = oneByOne()
      changes = new OptimisticSequencer()
    }
  })

  /** Shows a change at once, and takes it back should the server refuse it. */
  async function change(fields: Partial<UserBook>, send: (id: Id) => Promise<unknown>) {
    const record = book.value
    const shown = {
      // As long as the same book is shown, this is its current object, which a reload may have
      // replaced. Otherwise it is the record from the start, so a late refusal doesn't touch the
      // next book.
      get value() { return book.value.id === record.id ? book.value : record },
      set value(next) { Object.assign(shown.value, next) },
    }
    try {
      // The id comes from the captured record, because another book may be on show when the queue
      // gets to this request.
      await patchOptimistically(changes, shown, fields, () => inOrder(async () => { await send(record.id) }))
    } catch (error) {
      ui.apiError(error)
    }
  }

  const setColour = (coverColor: Colour | null) =>
    change({ coverColor }, id => library.patch(id, { coverColor }))

  const isPrivate = computed({
    get: () => book.value.private,
    // `finally` triggers `booksChanged` after a refusal too, and still passes the error on to
    // `change`.
    set: hidden => void change({ private: hidden }, id =>
      apiRequest(`/library/${id}/private`, { method: 'PUT', body: { private: hidden } })
        .finally(() => { void booksChanged.trigger() })),
  })

  const started = ref<Id | null>(null)
  const starting = computed(() => started.value === book.value.id)

  async function startReading() {
    const record = book.value
    started.value = record.id
    try {
      await library.startReading(record)
      ui.toast('kast.wheel.started', 'info', { title: record.book.title })
    } catch (error) {
      ui.apiError(error)
    } finally {
      // Another book may have been started meanwhile, and its id must stay.
      if (started.value === record.id) started.value = null
    }
  }

  return { about, colours, setColour, isPrivate, starting, startReading }
}
