import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNotFound } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { requestNotificationPermission } from '@/core/phone/reminders'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { isImplausiblyLong, isStopped, isLongEnoughToSave, sessionGoalFraction } from '@/utils/reading/readingSession'
import { rollOverToday } from '@/utils/reading/today'
import { useSessionTimer } from './useSessionTimer'

const defaultGoalMinutes = 20
/** Sessions shorter than this are discarded without a confirmation. */
const minMsToConfirmDiscard = 5000

/** Runs a reading session with one book: its timer, its share of the daily goal, and how it ends. */
export function useReadingSession(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()
  const { state, elapsedMs, elapsedMsToday, running, start, toggle, stop, clear } = useSessionTimer(userBookId)

  const book = computed(() => library.books.get(userBookId))
  const startPage = computed(() => state.value?.startPage ?? book.value?.progressPage ?? 0)

  const today = computed(() => library.home?.today)
  const goalMinutes = computed(() => today.value?.goalMinutes ?? auth.settings?.dailyGoalMinutes ?? defaultGoalMinutes)
  const goalFraction = computed(() => {
    const minutesBefore = today.value ? rollOverToday(today.value).minutes : 0
    return sessionGoalFraction(elapsedMsToday.value, minutesBefore, goalMinutes.value)
  })

  // A new session needs the book for its start page. A session that is already open continues without waiting for it.
  const hasOpenSession = () => state.value !== null && !isStopped(state.value)
  const cancelAutoStart = whenever(
    () => hasOpenSession() || book.value, () => start(book.value?.progressPage ?? 0), { immediate: true, once: true },
  )

  const loadBook = () => library.get(userBookId)
  async function loadToday() {
    if (today.value?.date !== dayKey()) await library.loadHome()
  }
  useAutoRefetch(() => loadBook().then(loadToday))

  async function prepareSession() {
    try {
      await loadBook()
      await requestNotificationPermission()
      await loadToday()
    } catch (error) {
      ui.apiError(error)
      // A reminder may link to a book that was removed. If its timer is still running, the reader has to stop it.
      if (isNotFound(error) && !state.value) leave('/home')
    }
  }

  const summaryPath = `/reading/${userBookId}/session-done`
  const stopping = ref(false)
  async function stopAndSave() {
    stopping.value = true
    cancelAutoStart()
    const session = stop()
    // Change only the address. A reload, or going back from the summary, would otherwise start a new session.
    router.options.history.replace(summaryPath)

    const canSaveUnasked = session && isLongEnoughToSave(session) && !isImplausiblyLong(session)
    // If saving fails, the device keeps the session, and the summary sends it again.
    if (canSaveUnasked) await library.saveSession(session).catch(ignoreApiError)
    if (!page?.active) return

    // The summary doesn't open if its code can't be loaded, or if another window has started the next session. The
    // reader then stays here, and can stop again.
    await router.replace(summaryPath).catch(() => {})
    const isSummaryOpen = router.currentRoute.value.path === summaryPath
    if (!isSummaryOpen) stopping.value = false
  }

  // The session was discarded here, or ended in another window.
  watch(state, session => { if (!session && !stopping.value) leave('/home') })

  const isConfirmingDiscard = ref(false)
  function discard() {
    isConfirmingDiscard.value = false
    cancelAutoStart()
    if (state.value) clear()
    else leave('/home')
  }
  function requestDiscard() {
    if (elapsedMs.value < minMsToConfirmDiscard) discard()
    else isConfirmingDiscard.value = true
  }

  return {
    book, startPage, goalMinutes, goalFraction, elapsedMs, running, prepareSession, toggle, stopping, stopAndSave,
    isConfirmingDiscard, discard, requestDiscard,
  }
}
