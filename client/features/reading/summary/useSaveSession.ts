import type { Ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Day, Id } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNotFound } from '@/core/api'
import { willBeRetried } from '@/core/outbox'
import { saveSessionState } from '@/core/sessionTimerStorage'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { addDays, dayKey } from '@/utils/dates/days'
import type { StoppedSession } from '@/utils/reading/readingSession'
import type { usePositionInBook } from '../progress/usePositionInBook'
import type { useStoppedSession } from './useStoppedSession'

type Session = ReturnType<typeof useStoppedSession>
type Position = ReturnType<typeof usePositionInBook>

/** Saves a session with the position that the reader reached, finishes the book if asked to, and leaves the page. */
export function useSaveSession(userBookId: Id, session: Session, position: Position, lastDay: Readonly<Ref<Day>>) {
  const { sessionToSave, clearTimer } = session
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const saveSessionOrPosition = useSaveReading(userBookId, session, position)

  /** Leaves the page after the book was removed from the library, which deletes its sessions, too. */
  function leaveRemovedBook() {
    clearTimer()
    ui.toast('session.bookGone')
    leave('/home')
  }

  const { busy, run: saveAndLeave } = useAction(async ({ finishesBook }: { finishesBook: boolean }) => {
    await saveSessionOrPosition().catch(error => {
      // Finishing a book needs a connection. A session doesn't: the device keeps it and sends it later.
      if (finishesBook || !willBeRetried(error)) throw error
      ui.toast('session.kept', 'info')
    })
    const lastSessionDay = sessionToSave.value ? lastDay.value : null
    if (finishesBook) await finishBook(userBookId, lastSessionDay)
    // If the page is reloaded before this point, it still needs the session in the timer.
    clearTimer()
  }, {
    onSuccess: (_, { finishesBook }) =>
      finishesBook ? router.replace(`/reading/${userBookId}/finished`) : leave('/home'),
    handleError: error => {
      if (!isNotFound(error)) return false
      leaveRemovedBook()
      return true
    },
  })

  const done = () => saveAndLeave({ finishesBook: false })
  const saveAndFinishBook = () => saveAndLeave({ finishesBook: true })
  return { busy, done, saveAndFinishBook, leaveRemovedBook }
}

/** Returns a function that saves the session, or only the position if there is no session to save. */
function useSaveReading(
  userBookId: Id, { mustConfirmMinutes, sessionToSave, savedResult, isSessionInTimer }: Session, position: Position,
) {
  const library = useLibraryStore()

  async function saveSession(session: StoppedSession) {
    const { page, percent } = position.changedPosition.value
    const hasEnteredPosition = page !== undefined || percent !== undefined
    // Save an entered position even if it equals the saved one, since a different one may be unsent or newer.
    if (hasEnteredPosition) await library.saveSession(session, position.page.value, percent)
    else if (!savedResult.value) await library.saveSession(session)
  }

  async function savePosition() {
    const { page, percent } = position.changedPosition.value
    const hasNewPage = page !== undefined && page !== library.books.get(userBookId)?.progressPage
    const minutes = 0
    if (hasNewPage || percent !== undefined) await library.progress(userBookId, page, minutes, percent)
  }

  return async function saveSessionOrPosition() {
    const hasConfirmedMinutes = mustConfirmMinutes && isSessionInTimer()
    const wasConfirmedElsewhere = mustConfirmMinutes && !isSessionInTimer() && !savedResult.value
    if (!sessionToSave.value || wasConfirmedElsewhere) return savePosition()
    // Store the confirmed minutes, so that a reload of the page suggests them again.
    if (hasConfirmedMinutes) saveSessionState(sessionToSave.value, userBookId)
    return saveSession(sessionToSave.value)
  }
}

/** Marks the book as finished today, or yesterday if its last session ended then. */
function finishBook(userBookId: Id, lastSessionDay: Day | null) {
  const library = useLibraryStore()
  const book = library.books.get(userBookId)
  const yesterday = addDays(dayKey(), -1)
  const isFinishedAlready = book?.status === 'read'
  const wasStartedToday = (book?.startedOn ?? '') > yesterday
  const finishedYesterday = lastSessionDay === yesterday && !isFinishedAlready && !wasStartedToday
  return library.patch(userBookId, finishedYesterday ? { status: 'read', finishedOn: yesterday } : { status: 'read' })
}
