import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { homePickBooks } from '@/utils/reading/homeBlocks'

/** Lists the current books that are shown on the home screen, and lets the reader choose them. */
export function useHomeBooks() {
  const library = useLibraryStore()
  const ui = useUiStore()

  /** Ids of the chosen books that are still being read, in the order of the home screen. */
  const chosen = computed(() => library.homeBooks?.chosen ?? [])

  const onHome = computed(() => homePickBooks(library.reading, chosen.value, library.homeBooks?.automatic ?? null))

  /** The other current books, most recently read first. */
  const others = computed(() => library.reading
    .filter(book => !onHome.value.includes(book))
    .sort((a, b) => (b.lastReadAt ?? '').localeCompare(a.lastReadAt ?? '')))

  /** Returns whether the choice was saved. */
  async function choose(ids: readonly Id[]): Promise<boolean> {
    try {
      await library.setHomeBooks([...ids])
      return true
    } catch (error) {
      ui.apiError(error)
      return false
    }
  }

  return { chosen, onHome, others, choose }
}
