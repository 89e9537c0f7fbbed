import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useWayBack } from '@/components/layout/useWayBack'
import { isBookGone } from '@/core/sendSession'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { isStopped, sessionCounts, sessionElapsedMs, stopSession, type StoppedSession } from '@/utils/reading/readingSession'
import { usePlaceInBook } from '../progress/usePlaceInBook'
import { sinceMidnight } from '../sinceMidnight'
import { stampNews } from './stampNews'

/** What a session was worth, and the page on which it ended. */
export function useSessionSummary(userBookId: Id) {
  const page = getCurrentScope()
  const router = useRouter()
  const leave = useWayBack()
  const ui = useUiStore()
  const library = useLibraryStore()

  const readerId = useAuthStore().me?.id ?? ''
  const session = stoppedSession(userBookId, readerId)
  const counted = session && sessionCounts(session) ? session : null
  const minutes = session ? Math.round(sessionElapsedMs(session) / 60_000) : 0

  /** The server's answer, also when the device has sent the session by itself as soon as it was online again. */
  const saved = computed(() => {
    const answer = library.stopped[userBookId]
    return answer && answer.session.id === counted?.sessionId ? answer : null
  })
  onScopeDispose(() => { delete library.stopped[userBookId] })

  const book = computed(() => library.books[userBookId])
  const place = usePlaceInBook(() => book.value, session?.startPage)

  const stamp = computed(() => stampNews(saved.value?.today ?? sinceMidnight(library.home?.today), {
    minutes: counted && !saved.value ? minutes : 0,
    turned: session !== null && place.page.value > session.startPage,
  }))

  async function open() {
    try {
      // The session is kept even if nothing else can be had.
      await Promise.all([
        counted && !saved.value && library.saveSession(counted, place.page.value),
        library.get(userBookId),
        library.home?.today.date !== dayKey() && library.loadHome(),
      ])
    } catch (error) {
      if (counted && isBookGone(error)) giveUp()
      else ui.apiError(error)
    }
  }

  /** This session alone: who has gone back may be reading on already. */
  function forget() {
    const kept = loadSessionState(userBookId, readerId)
    if (session && kept?.sessionId === session.sessionId) saveSessionState(null, userBookId)
  }

  /** The book has left the library, and its sessions with it. */
  function giveUp() {
    forget()
    ui.toast('session.bookGone')
    if (page?.active) leave('/home')
  }

  /** Whether the server has the session with its last page. If not, the device sends it later by itself. */
  async function saveSession(session: StoppedSession): Promise<boolean> {
    const endPage = place.page.value
    if (saved.value?.session.endPage === endPage) return true
    try {
      await library.saveSession(session, endPage)
      return true
    } catch (error) {
      if (isBookGone(error)) throw error
      ui.toast('session.kept', 'info')
      return false
    }
  }

  /** What no session tells: the page of one that doesn't count, and the percentage of a book without pages. */
  async function saveProgress() {
    const [endPage, percent] = [place.page.value, place.loosePercent.value]
    const pageMoved = !counted && endPage !== book.value?.progressPage
    const percentMoved = percent !== undefined && percent !== book.value?.percent
    if (book.value && (pageMoved || percentMoved)) await library.progress(userBookId, endPage, 0, percent)
  }

  const busy = ref(false)

  async function close(bookFinished: boolean) {
    if (busy.value) return
    busy.value = true
    try {
      const arrived = !counted || await saveSession(counted)
      if (arrived) await saveProgress()
      else saveProgress().catch(ui.apiError)
      forget()

      if (bookFinished) await library.patch(userBookId, { status: 'read' })
      if (!page?.active) return
      if (bookFinished) await router.replace(`/reading/${userBookId}/finished`)
      else leave('/home')
    } catch (error) {
      if (isBookGone(error)) giveUp()
      else ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  return { book, minutes, saved, stamp, ...place, open, busy, done: () => close(false), finish: () => close(true) }
}

/** The session just stopped. One that runs on ends here, too: whoever asks for its sum has stopped reading. */
function stoppedSession(userBookId: Id, readerId: Id): StoppedSession | null {
  const state = loadSessionState(userBookId, readerId)
  if (!state || isStopped(state)) return state
  const session = stopSession(state)
  saveSessionState(session, userBookId)
  return session
}
