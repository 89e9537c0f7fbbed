import type { BookCover } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { useShelfStore } from '@/stores/shelf'

/** Shows a newly chosen cover wherever the reader's own books are, without asking the server again. */
export function useCoverPatcher() {
  const shelf = useShelfStore()
  const library = useLibraryStore()

  return ({ id, coverUrl, coverTint = null }: BookCover) => {
    const userBooks = [
      ...Object.values(shelf.tabs).flat(),
      ...Object.values(library.books),
      ...library.home?.reading ?? [],
    ]
    for (const { book } of userBooks) {
      if (book.id === id) Object.assign(book, { coverUrl, coverTint })
    }
  }
}
