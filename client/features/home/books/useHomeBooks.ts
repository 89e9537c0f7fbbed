import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { homePickBooks } from '@/utils/reading/homeBlocks'

/** Which of the books being read stand on the home screen. */
export function useHomeBooks() {
  const library = useLibraryStore()
  const ui = useUiStore()

  /** In the order of the home screen; a book that is no longer being read has left it. */
  const chosen = computed(() => (library.homeBooks?.chosen ?? [])
    .filter(id => library.reading.some(book => book.id === id)))

  const onHome = computed(() => homePickBooks(library.reading, chosen.value, library.homeBooks?.automatic ?? null))

  /** What was read last comes first. */
  const others = computed(() => library.reading
    .filter(book => !onHome.value.includes(book))
    .sort((a, b) => (b.lastReadAt ?? '').localeCompare(a.lastReadAt ?? '')))

  /** Yields whether it has been saved. */
  const choose = (ids: readonly Id[]) => library.setHomeBooks([...ids]).then(() => true, ui.apiError)

  return { chosen, onHome, others, choose }
}
