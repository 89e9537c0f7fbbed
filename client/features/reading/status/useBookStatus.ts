import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id, UserBook } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore, type BookChanges } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'

/** Where a book stands in its reader's life: being read, finished or put aside, since when and until when. */
export function useBookStatus(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const ui = useUiStore()
  const library = useLibraryStore()

  /** Changes show at once, and the library takes back those that fail. */
  const book = computed(() => library.books.get(userBookId))
  const wantsReread = ref(false)
  const leaving = ref(false)

  const explain = useBookErrorHandler()
  const ask = () => library.get(userBookId, true)
  const open = () => ask().catch(explain)
  useAutoRefetch(ask)
  let changed: Promise<unknown> | undefined
  function change(fields: BookChanges) {
    changed = library.patch(userBookId, fields).catch(ui.apiError)
  }

  const sheetOf = (id: Id) => `/reading/${id}/progress`
  /** The new reading, begun on the way out. */
  let next: UserBook | null = null

  /** Every way out of the sheet begins the new reading that was asked for, and leads to it. */
  async function leave() {
    if (leaving.value) return
    leaving.value = true
    try {
      if (wantsReread.value && book.value) {
        // Only a book that is finished can be begun again, and it may have been finished just now.
        await changed
        next = await library.reread(userBookId)
      }
      if (!page?.active) return
      const { back } = router.options.history.state
      if (back && (!next || back === sheetOf(userBookId))) router.back()
      else await router.replace(sheetOf(next?.id ?? userBookId))
    } catch (error) {
      ui.apiError(error)
      leaving.value = false
    }
  }

  // The browser's way back is one of them. A sheet above this one closes first.
  onScopeDispose(router.beforeEach(to => {
    // The sheet of the earlier reading lies beneath, and makes room with all that was typed there.
    if (next && next.id !== userBookId && to.path === sheetOf(userBookId)) {
      return { path: sheetOf(next.id), replace: true, state: { typed: null } }
    }
    // A link, such as that to the cover's colour, begins nothing. Who turns back stands at the other entry already.
    const isEntered = router.options.history.location === to.fullPath
    if (next || !isEntered || !wantsReread.value || !book.value) return true
    void leave()
    return false
  }))

  return { book, wantsReread, leaving, open, change, leave }
}
