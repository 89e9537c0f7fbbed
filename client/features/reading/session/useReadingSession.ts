import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNotFound } from '@/core/api'
import { ignoreApiError } from '@/core/faults'
import { requestNotificationPermission } from '@/core/phone/reminders'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { isImplausiblyLong, isStopped, isLongEnoughToSave, sessionGoalFraction } from '@/utils/reading/readingSession'
import { rollOverToday } from '@/utils/reading/today'
import { useSessionTimer } from './useSessionTimer'

const usualGoal = 20
/** What took less time than this is gone without a question. */
const worthAsking = 5000

/** An evening with one book: the clock, how far it brings the day's goal, and the ways it ends. */
export function useReadingSession(userBookId: Id) {
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()
  const { state, elapsed, elapsedToday, running, start, toggle, stop, clear } = useSessionTimer(userBookId)

  const book = computed(() => library.books.get(userBookId))
  const startPage = computed(() => state.value?.startPage ?? book.value?.progressPage ?? 0)

  const today = computed(() => library.home?.today)
  const goal = computed(() => today.value?.goalMinutes ?? auth.settings?.dailyGoalMinutes ?? usualGoal)
  const reached = computed(() =>
    sessionGoalFraction(elapsedToday.value, today.value ? rollOverToday(today.value).minutes : 0, goal.value))

  const page = getCurrentScope()
  const stopping = ref(false)

  // Home may know the book before it has been asked for by itself. And the evening may be over before it arrives, here
  // or in another window: a session that is open already doesn't wait for it.
  const isOpen = () => state.value !== null && !isStopped(state.value)
  const beginNoMore = whenever(
    () => isOpen() || book.value, () => start(book.value?.progressPage ?? 0), { immediate: true, once: true },
  )

  async function load() {
    await library.get(userBookId)
    if (today.value?.date !== dayKey()) await library.loadHome()
  }
  useAutoRefetch(load)

  async function open() {
    try {
      await library.get(userBookId)
      await requestNotificationPermission()
      await load()
    } catch (error) {
      ui.apiError(error)
      // A reminder may lead to a book that has left the library. A clock that runs is for the reader to stop.
      if (isNotFound(error) && !state.value) leave('/home')
    }
  }

  async function stopAndSave() {
    stopping.value = true
    beginNoMore()
    const session = stop()
    // Whoever goes back from the sum mustn't begin a new session by it, nor the browser that loads this page anew while
    // it waits for the server.
    const sum = `/reading/${userBookId}/session-done`
    router.options.history.replace(sum)
    // Without an answer the device keeps the session, and the summary sends it again.
    const isCertain = session && isLongEnoughToSave(session) && !isImplausiblyLong(session)
    if (isCertain) await library.saveSession(session).catch(ignoreApiError)
    if (!page?.active) return
    // Without a connection its code may be missing: the reader is told, and can try again. And where another window has
    // begun the next session meanwhile, that one runs on here, too.
    await router.replace(sum).catch(() => {})
    stopping.value = router.currentRoute.value.path === sum
  }

  // Discarded here, or ended in another window.
  watch(state, session => {
    if (!session && !stopping.value) leave('/home')
  })

  const isConfirmingDiscard = ref(false)
  function discard() {
    isConfirmingDiscard.value = false
    beginNoMore()
    if (state.value) clear()
    else leave('/home')
  }
  function requestDiscard() {
    if (elapsed.value < worthAsking) discard()
    else isConfirmingDiscard.value = true
  }

  return {
    book, startPage, goal, reached, elapsed, running, open, toggle, stopping, stopAndSave,
    isConfirmingDiscard, discard, requestDiscard,
  }
}
