import { computed, getCurrentScope, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Day, Id, UserBook } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore, type BookChanges } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'

const progressPath = (id: Id) => `/reading/${id}/progress`

/** Loads and changes the status and dates of a book, and starts a reread if the reader asks for one. */
export function useBookStatus(userBookId: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()

  /** Includes changes that aren't saved yet. The library rolls back those that fail. */
  const book = computed(() => library.books.get(userBookId))
  const handleBookError = useBookErrorHandler()
  const refetchBook = () => library.refetch(userBookId)
  const loadBook = () => refetchBook().catch(handleBookError)
  useAutoRefetch(refetchBook)

  const withRestoredDates = useRestoredDates(book)
  let latestChange: Promise<unknown> | undefined
  const change = (fields: BookChanges) => {
    latestChange = library.patch(userBookId, withRestoredDates(fields)).catch(ui.apiError)
  }

  return { book, loadBook, change, ...useReread(userBookId, () => latestChange) }
}

/**
 * Remembers the dates of a finished book until the day ends, since a wrong tap on another status removes them.
 * Returns a function that adds them to the change that finishes the book again.
 */
function useRestoredDates(book: Readonly<Ref<UserBook | undefined>>) {
  let finishedBook: UserBook | undefined
  let rememberedOn: Day | undefined

  return (fields: BookChanges): BookChanges => {
    if (!book.value) return fields
    const hasNewStart = fields.startedOn !== undefined
    if (book.value.status === 'read') {
      finishedBook = book.value
      rememberedOn = dayKey()
    } else if (hasNewStart || rememberedOn !== dayKey()) {
      // The book is being read again, so its earlier dates no longer apply.
      finishedBook = undefined
    }
    if (fields.status !== 'read' || !finishedBook) return fields
    return { ...fields, startedOn: finishedBook.startedOn, finishedOn: finishedBook.finishedOn }
  }
}

/** Starts a reread when the reader leaves the page, if `wantsReread` is set. */
function useReread(userBookId: Id, waitForChange: () => Promise<unknown> | undefined) {
  const page = getCurrentScope()
  const router = useRouter()
  const ui = useUiStore()
  const library = useLibraryStore()

  const wantsReread = ref(false)
  const leaving = ref(false)
  const startedReread = shallowRef<UserBook | null>(null)

  const mustStartReread = () => wantsReread.value && library.books.has(userBookId)

  /** Starts the reread if the reader wants one, and returns to the progress page. */
  async function leave() {
    if (leaving.value) return
    leaving.value = true
    try {
      if (mustStartReread()) {
        // Only a finished book can be reread, and the change that finishes it may still be pending.
        await waitForChange()
        startedReread.value = await library.reread(userBookId)
      }
      if (page?.active) await openProgressPage()
    } catch (error) {
      ui.apiError(error)
      leaving.value = false
    }
  }

  async function openProgressPage() {
    const { back: previousPath } = router.options.history.state
    // After a reread, `useRedirectToReread` replaces the previous progress page with the new one.
    const isProgressPageBehind = previousPath === progressPath(userBookId)
    const canGoBack = startedReread.value ? isProgressPageBehind : Boolean(previousPath)
    if (canGoBack) router.back()
    else await router.replace(progressPath(startedReread.value?.id ?? userBookId))
  }

  useRedirectToReread(userBookId, startedReread)
  startRereadOnBack(() => mustStartReread() && !startedReread.value, leave)

  return { wantsReread, leaving, leave }
}

/** Opens the progress page of the reread instead of the one of the earlier reading. */
function useRedirectToReread(userBookId: Id, startedReread: Readonly<Ref<UserBook | null>>) {
  const removeGuard = useRouter().beforeEach(to => {
    const reread = startedReread.value
    if (!reread) return true
    const rereadPath = progressPath(reread.id)
    const leadsToEarlierReading = to.path === progressPath(userBookId) && to.path !== rereadPath
    if (!leadsToEarlierReading) return true
    // The position typed for the earlier reading doesn't apply to the reread.
    return { path: rereadPath, replace: true, state: { typed: null } }
  })
  onScopeDispose(removeGuard)
}

/** Starts the wanted reread when the reader goes back. Links, such as the one to the cover colour, don't start it. */
function startRereadOnBack(mustStartReread: () => boolean, leave: () => Promise<void>) {
  const router = useRouter()
  const removeGuard = router.beforeEach(to => {
    // The browser's back button changes the address before this guard runs, and a link only afterwards.
    const isBackNavigation = router.options.history.location === to.fullPath
    if (!isBackNavigation || !mustStartReread()) return true
    void leave()
    return false
  })
  onScopeDispose(removeGuard)
}
