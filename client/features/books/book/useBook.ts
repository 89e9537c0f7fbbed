import { computed, ref } from 'vue'
import type { BookCover, BookDetail, Id, UserBook } from '@contract/records'
import { useCoverPatcher } from '@/components/book/useCoverPatcher'
import { apiRequest } from '@/core/api'
import { useLibraryStore } from '@/stores/library'
import { useShelfStore } from '@/stores/shelf'
import { useUiStore } from '@/stores/ui'
import { titlePastel } from './bookTexts'

/** One work with all that is known of it, and until that arrives, what the reader's own shelves know. */
export function useBook(id: Id) {
  const ui = useUiStore()
  const shelf = useShelfStore()
  const library = useLibraryStore()
  const patchCover = useCoverPatcher()

  const detail = ref<BookDetail | null>(null)
  const failed = ref(false)

  async function load() {
    failed.value = false
    try {
      detail.value = await apiRequest<BookDetail>(`/books/${encodeURIComponent(id)}`)
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  const ownBook = computed(() => detail.value
    ? detail.value.myBook
    : [...Object.values(shelf.tabs).flat(), ...Object.values(library.books)].find(({ book }) => book.id === id) ?? null)
  const book = computed(() => detail.value ?? ownBook.value?.book ?? null)
  const colour = computed(() => book.value && (ownBook.value?.coverColor ?? titlePastel(book.value.title)))

  function showAdded(added: UserBook) {
    if (detail.value) detail.value.myBook = added
  }

  function showRemoved() {
    const removed = detail.value?.myBook
    if (!detail.value || !removed) return
    Object.assign(detail.value, { myBook: null, myStatus: null, myUserBookId: null })
    // Of a book read more than once, the reading before this one is still there.
    if (removed.rereadIndex) void load()
  }

  function showCover(cover: BookCover) {
    const { coverUrl, coverTint = null } = cover
    if (detail.value) Object.assign(detail.value, { coverUrl, coverTint })
    patchCover(cover)
  }

  return { detail, failed, load, ownBook, book, colour, showAdded, showRemoved, showCover }
}
