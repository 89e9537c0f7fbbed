import { computed, ref, watch } from 'vue'
import type { BookBrief, Id } from '@contract/records'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useTop5Store } from '@/stores/top5'
import { useUiStore } from '@/stores/ui'
import { excludeListed, moveListItem, placeInTop5 } from '@/utils/recaps/top5'

const maxBooks = 5

/** The five favourite books of a year. Changes are shown and saved at once. */
export function useTop5(year: () => number) {
  const { t } = useTranslate()
  const ui = useUiStore()
  const top5 = useTop5Store()

  const list = computed(() => top5.lists[year()] ?? null)
  const books = computed(() => list.value?.books ?? [])
  /** Books of the year that aren't in the top 5. */
  const otherBooks = computed(() => excludeListed(list.value?.candidates ?? [], books.value))
  const openPlaces = computed(() => {
    const unfilledCount = maxBooks - books.value.length
    const openCount = Math.max(0, Math.min(unfilledCount, otherBooks.value.length))
    const firstOpenPlace = books.value.length + 1
    return Array.from({ length: openCount }, (_, index) => firstOpenPlace + index)
  })

  /** Always reloads the list, since saving an outdated one would undo changes from other devices. */
  const force = true
  const load = () => top5.load(year(), force).catch(list.value ? ui.reportErrorQuietly : ui.apiError)
  watch(year, load, { immediate: true })
  useAutoRefetch(load)

  /** Text about the latest change, for screen readers. */
  const announcement = ref('')

  async function save(newBooks: BookBrief[], movedBook?: BookBrief) {
    announcement.value = ''
    try {
      await top5.save(year(), newBooks)
      if (!movedBook) return
      const newPlace = newBooks.indexOf(movedBook) + 1
      announcement.value = t('wrapped.list.moved', { title: movedBook.title, n: newPlace })
    } catch (error) {
      ui.apiError(error)
      // Another device may have removed the book from this year.
      top5.load(year(), force).catch(ignoreApiError)
    }
  }

  /** Moves a book. Returns whether anything has changed. */
  function move(from: number, to: number): boolean {
    const book = books.value[from]
    if (!book || from === to || to < 0 || to >= books.value.length) return false
    void save(moveListItem(books.value, from, to), book)
    return true
  }

  const placeBook = (book: BookBrief, index: number | null) => save(placeInTop5(books.value, book, index), book)
  const remove = (id: Id) => save(books.value.filter(({ userBookId }) => userBookId !== id))

  return { list, books, otherBooks, openPlaces, announcement, move, placeBook, remove }
}
