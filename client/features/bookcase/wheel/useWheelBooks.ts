/*
 * Exposes shelf tabs from the shared store as computed lists, so a tab that reloads anywhere
 * updates the wheel too. load() fetches the finished and TBR tabs together but waits only for the
 * TBR, which alone drives loading and failed. Put-down books come from two other tabs and are
 * fetched separately through loadPutDown().
 */
import { computed, ref } from 'vue'
import type { UserBook } from '@contract/records'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

/** Loads the books for the wheel and the cards: the TBR, books that were put down, and the latest finished one. */
export function useWheelBooks() {
  const shelf = useShelfStore()
  const ui = useUiStore()

  const tbrBooks = computed(() => shelf.tabs.tbr ?? [])
  const putDownBooks = computed(() => {
    const pausedBooks = (shelf.tabs.reading ?? []).filter(({ status }) => status === 'paused')
    return [...shelf.tabs.dnf ?? [], ...pausedBooks]
  })
  const lastFinished = computed(() => latestFinishedBook(shelf.tabs.read ?? []))

  // A TBR that is already in the store is shown at once, without a loading state, while load()
  // renews it.
  const loading = ref(!shelf.tabs.tbr)
  const latestLoadFailed = ref(false)
  // A failed reload still raises a toast, but failed stays false as long as an older TBR can be
  // shown.
  const failed = computed(() => latestLoadFailed.value && !shelf.tabs.tbr)

  async function load() {
    latestLoadFailed.value = false
    loading.value = !shelf.tabs.tbr
    shelf.loadTab('read').catch(ignoreApiError) // The latest finished book is optional.
    try {
      await shelf.loadTab('tbr')
    } catch (error) {
      latestLoadFailed.value = true
      ui.apiError(error)
    } finally {
      loading.value = false
    }
  }

  useAutoRefetch(() => shelf.loadTab('tbr'))

  const loadPutDown = () => Promise.all([shelf.loadTab('dnf'), shelf.loadTab('reading')]).catch(ui.apiError)

  return { tbrBooks, putDownBooks, lastFinished, loading, failed, load, loadPutDown }
}

function latestFinishedBook(books: readonly UserBook[]): UserBook | null {
  let latest: UserBook | null = null
  for (const book of books) {
    // Dates are compared as text, and books without one are skipped. On equal dates the first book
    // in the list stays.
    const isLater = book.finishedOn && book.finishedOn > (latest?.finishedOn ?? '')
    if (isLater) latest = book
  }
  return latest
}
