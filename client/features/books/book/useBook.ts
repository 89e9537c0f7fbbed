import { computed, ref } from 'vue'
import type { BookCover, Id } from '@contract/records'
import { useCoverPatcher } from '@/components/book/useCoverPatcher'
import { bookRemoved } from '@/stores/channel'
import { useLibraryStore } from '@/stores/library'
import { useShelfStore } from '@/stores/shelf'
import { useUiStore } from '@/stores/ui'
import { pageColour } from './bookTexts'
import { useBookDetail } from './useBookDetail'

/** One work with all that is known of it, and until that arrives, what the reader's own shelves know. */
export function useBook(id: Id) {
  const ui = useUiStore()
  const shelf = useShelfStore()
  const library = useLibraryStore()
  const patchCover = useCoverPatcher()

  const { detail, load: loadDetail } = useBookDetail()
  const failed = ref(false)

  async function load() {
    failed.value = false
    try {
      detail.value = await loadDetail(id)
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  const ownBook = computed(() => detail.value
    ? detail.value.myBook
    : [...Object.values(shelf.tabs).flat(), ...Object.values(library.books)].find(({ book }) => book.id === id) ?? null)
  const book = computed(() => detail.value ?? ownBook.value?.book ?? null)
  const colour = computed(() => book.value && pageColour(book.value.title, ownBook.value?.coverColor))

  bookRemoved.on(({ userBookId }) => {
    const removed = detail.value?.myBook
    if (!detail.value || removed?.id !== userBookId) return
    Object.assign(detail.value, { myBook: null, myStatus: null, myUserBookId: null })
    // Of a book read more than once, the reading before this one is still there.
    if (removed.rereadIndex) void load()
  })

  function showCover(cover: BookCover) {
    const { coverUrl, coverTint = null } = cover
    if (detail.value) Object.assign(detail.value, { coverUrl, coverTint })
    patchCover(cover)
  }

  return { detail, failed, load, ownBook, book, colour, showCover }
}
