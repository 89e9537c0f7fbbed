import { getCurrentScope, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { Id, UserBook } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNetworkError } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { willBeRetried } from '@/core/outbox'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore, type BookChanges } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { setProgressUnit } from '@/utils/reading/progress'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'
import { usePositionInBook, type EnteredPosition } from './usePositionInBook'

/** Unsaved input, stored in `history.state` while the reader looks at the other options. */
interface ProgressDraft { place: EnteredPosition, minutes: number }

/** Saves the reader's position in a book, and minutes that were read without the timer. */
export function useProgress(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const handleBookError = useBookErrorHandler()
  const library = useLibraryStore()

  /** The book without pending changes, since format and page count affect the form only once they are saved. */
  const book = shallowRef<UserBook | undefined>(library.books.get(userBookId))
  const position = usePositionInBook(() => book.value)
  const minutes = ref(0)
  const busy = ref(false)

  const storeDraft = (typed: ProgressDraft | null) => history.replaceState({ ...history.state, typed }, '')
  const saveDraft = () => storeDraft({ place: { ...position.enteredPosition.value }, minutes: minutes.value })
  const draft = (history.state as { typed?: ProgressDraft | null } | null)?.typed
  if (draft) {
    minutes.value = draft.minutes
    // The reader may have finished the book on the page with the other options.
    if (book.value?.status !== 'read') position.enteredPosition.value = draft.place
    storeDraft(null)
  }

  /** Returns to the book's page or the search if the reader came from there, and to home otherwise. */
  function close() {
    const isFromBook = /^\/(book\/|search)/.test(String(router.options.history.state.back))
    leave(isFromBook ? undefined : '/home')
  }

  async function showResponse(request: Promise<UserBook>) {
    try {
      book.value = await request
    } catch (error) {
      // A load may have shown the change before it failed. The library has rolled it back.
      book.value = library.books.get(userBookId) ?? book.value
      handleBookError(error)
    }
  }
  const loadBook = () => showResponse(library.refetch(userBookId))
  const change = (fields: BookChanges) => showResponse(library.patch(userBookId, fields))
  const changeUnit = () => setProgressUnit(userBookId, position.inPercent.value ? 'page' : 'percent')

  useAutoRefetch(async () => {
    book.value = await library.refetch(userBookId)
    if (mayBeFinished && book.value.status === 'read') await openFinishedPage()
  })

  function sendProgress() {
    const { page, percent } = position.changedPosition.value
    return library.progress(userBookId, page, minutes.value, percent)
  }

  /** Saves the progress in the background, and leaves at once. */
  function save() {
    if (!book.value) return
    busy.value = true
    sendProgress().catch(error => {
      const reportError = willBeRetried(error) ? ui.reportErrorQuietly : ui.apiError
      reportError(error)
      busy.value = false
    })
    leave('/home')
  }

  /** Whether the connection was lost while the book was being finished. The server may have saved that. */
  let mayBeFinished = false
  // The router reports if the page's code can't be loaded.
  const openFinishedPage = () => page?.active && router.replace(`/reading/${userBookId}/finished`).catch(ignoreApiError)

  /** Resets the minutes, so that they aren't sent again if finishing the book fails and the reader tries again. */
  async function sendMinutesOnce() {
    if (minutes.value) await sendProgress().catch(error => { if (!willBeRetried(error)) throw error })
    minutes.value = 0
  }

  /** Marks the book as finished, unless it is already, and opens the page for its rating and review. */
  async function finish() {
    if (busy.value) return
    busy.value = true
    try {
      await sendMinutesOnce()
      if (book.value?.status !== 'read') await library.patch(userBookId, { status: 'read' })
      await openFinishedPage()
    } catch (error) {
      mayBeFinished = isNetworkError(error)
      ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  const { run: startReread } = useAction(() => library.reread(userBookId), {
    onSuccess: reread => router.replace(`/reading/${reread.id}/progress`),
  })

  return {
    book, ...position, minutes, busy, isBackFromOptions: Boolean(draft),
    loadBook, close, change, changeUnit, saveDraft, save, finish, startReread,
  }
}
