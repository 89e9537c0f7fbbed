import { getCurrentScope, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { Id, UserBook } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNetworkError } from '@/core/api'
import { ignoreApiError } from '@/core/faults'
import { willBeRetried } from '@/core/outbox'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore, type BookChanges } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { setProgressUnit } from '@/utils/reading/progress'
import { useBookErrorHandler } from '../sheet/useBookErrorHandler'
import { usePositionInBook, type EnteredPosition } from './usePositionInBook'

/** What was typed and not saved. */
interface Typed { place: EnteredPosition, minutes: number }

/** How far a book has been read, without a clock. */
export function useProgress(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const explain = useBookErrorHandler()
  const library = useLibraryStore()

  /** As the server knows it: what depends on the format or the page count changes when it has agreed. */
  const book = shallowRef<UserBook | undefined>(library.books.get(userBookId))
  const place = usePositionInBook(() => book.value)
  const minutes = ref(0)
  const busy = ref(false)

  /** Whoever looks at more options finds what they have typed when they come back, and only then. */
  const saveDraft = () => noteTyped({ place: { ...place.enteredPosition.value }, minutes: minutes.value })
  const noteTyped = (typed: Typed | null) => history.replaceState({ ...history.state, typed }, '')
  const typed = (history.state as { typed?: Typed | null } | null)?.typed
  if (typed) {
    minutes.value = typed.minutes
    // Meanwhile it may have been finished.
    if (book.value?.status !== 'read') place.enteredPosition.value = typed.place
    noteTyped(null)
  }

  /** Whoever has come from the book goes back to it. */
  function close() {
    const isFromBook = /^\/(book\/|search)/.test(String(router.options.history.state.back))
    leave(isFromBook ? undefined : '/home')
  }

  async function show(asked: Promise<UserBook>) {
    try {
      book.value = await asked
    } catch (error) {
      // A load may have shown the change already that has just failed.
      book.value = library.books.get(userBookId) ?? book.value
      explain(error)
    }
  }
  const open = () => show(library.get(userBookId, true))
  useAutoRefetch(async () => {
    book.value = await library.get(userBookId, true)
    if (mayBeFinished && book.value.status === 'read') await celebrate()
  })
  const change = (fields: BookChanges) => show(library.patch(userBookId, fields))
  const changeUnit = () => setProgressUnit(userBookId, place.inPercent.value ? 'page' : 'percent')

  function send() {
    const { page, percent } = place.changedPosition.value
    return library.progress(userBookId, page, minutes.value, percent)
  }

  /** The reader needn't wait for the answer. */
  function save() {
    if (!book.value) return
    busy.value = true
    send().catch(error => {
      if (willBeRetried(error)) ui.refreshError(error) // The banner says enough.
      else ui.apiError(error)
      busy.value = false
    })
    leave('/home')
  }

  /** The server was told so, but its answer got lost. */
  let mayBeFinished = false
  /** Without a connection its code may be missing, of which the router tells. */
  const celebrate = () => page?.active && router.replace(`/reading/${userBookId}/finished`).catch(ignoreApiError)

  /** Leads to the stars and the review. A book that has been read before keeps its day. */
  async function finish() {
    if (busy.value) return
    busy.value = true
    try {
      // The last minutes of a book count like all others.
      if (minutes.value) await send().catch(error => { if (!willBeRetried(error)) throw error })
      minutes.value = 0
      if (book.value?.status !== 'read') await library.patch(userBookId, { status: 'read' })
      await celebrate()
    } catch (error) {
      mayBeFinished = isNetworkError(error)
      ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  /** A finished book has no place to change. Its next reading has. */
  const { run: startReread } = useAction(() => library.reread(userBookId), {
    onSuccess: next => router.replace(`/reading/${next.id}/progress`),
  })

  return {
    book, ...place, minutes, busy, isBackFromOptions: Boolean(typed),
    open, close, change, changeUnit, saveDraft, save, finish, startReread,
  }
}
