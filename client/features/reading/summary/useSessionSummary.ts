import { computed } from 'vue'
import type { Id } from '@contract/records'
import { isNotFound, isNetworkError } from '@/core/api'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { usePositionInBook } from '../progress/usePositionInBook'
import { useDayWithSession } from './useDayWithSession'
import { useSaveSession } from './useSaveSession'
import { useStoppedSession } from './useStoppedSession'

/** Shows what a stopped session adds to the day, and saves it with the position at which it ended. */
export function useSessionSummary(userBookId: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()

  const session = useStoppedSession(userBookId)
  const { mustConfirmMinutes, enteredMinutes, shownMinutes, endPage, sessionToSave, savedResult } = session
  const book = computed(() => library.books.get(userBookId))
  const position = usePositionInBook(() => book.value, () => endPage.value)
  const { dayWithSession, lastDay, minutesBeforeMidnight, loadHomeBeforeSession } = useDayWithSession(session)
  const { busy, done, saveAndFinishBook, leaveRemovedBook } = useSaveSession(userBookId, session, position, lastDay)

  /** Saves the session unless the reader must confirm its minutes first. Until then, the summary is a preview. */
  async function saveOrPreviewSession() {
    if (mustConfirmMinutes) await loadHomeBeforeSession()
    else if (sessionToSave.value && !savedResult.value) await library.saveSession(sessionToSave.value)
  }
  async function refetchOutdatedHome() {
    if (library.home?.today.date !== dayKey()) await library.loadHome()
  }

  async function saveAndLoadSummary() {
    try {
      // These run in parallel, so that the session is saved even if the others fail.
      await Promise.all([saveOrPreviewSession(), library.get(userBookId), refetchOutdatedHome()])
    } catch (error) {
      if (sessionToSave.value && isNotFound(error)) return leaveRemovedBook()
      // Without a connection, the offline banner is enough, so show no toast.
      const reportError = isNetworkError(error) ? ui.reportErrorQuietly : ui.apiError
      reportError(error)
    }
  }

  const setPageCount = (pageCount: number) => library.patch(userBookId, { pageCount }).catch(ui.apiError)

  return {
    book, shownMinutes, minutesBeforeMidnight, savedResult, dayWithSession, ...position, mustConfirmMinutes,
    enteredMinutes, saveAndLoadSummary, busy, setPageCount, done, saveAndFinishBook,
  }
}
