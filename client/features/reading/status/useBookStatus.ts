import { computed, getCurrentScope, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useKeptFresh } from '@/stores/keptFresh'
import { useLibraryStore, type BookChanges } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useBookFault } from '../sheet/useBookFault'

/** Where a book stands in its reader's life: being read, finished or put aside, since when and until when. */
export function useBookStatus(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const ui = useUiStore()
  const library = useLibraryStore()

  /** Changes show at once, and the library takes back those that fail. */
  const book = computed(() => library.books.get(userBookId))
  const readAgain = ref(false)
  const leaving = ref(false)

  const explain = useBookFault()
  const ask = () => library.get(userBookId, true)
  const open = () => ask().catch(explain)
  useKeptFresh(ask)
  const change = (fields: BookChanges) => library.patch(userBookId, fields).catch(ui.apiError)

  /** Every way out of the sheet begins the new reading that was asked for. */
  async function leave() {
    if (leaving.value) return
    leaving.value = true
    try {
      const next = readAgain.value && book.value ? await library.reread(userBookId) : null
      if (!page?.active) return
      if (next) await router.replace(`/reading/${next.id}/progress`)
      else if (router.options.history.state.back) router.back()
      else await router.replace(`/reading/${userBookId}/progress`)
    } catch (error) {
      ui.apiError(error)
      leaving.value = false
    }
  }

  return { book, readAgain, leaving, open, change, leave }
}
