import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { Day, Id, TodayStatus } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { isNotFound, isNetworkError } from '@/core/api'
import { call } from '@/core/call'
import { willBeRetried, findUnsentSession } from '@/core/outbox'
import { loadSessionState, saveSessionState } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { serverRecords } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { addDays, dayKey } from '@/utils/dates/days'
import {
  daysRead, isImplausiblyLong, isStopped, ranOvernight, isLongEnoughToSave, sessionElapsedMs, withMinutesRead,
} from '@/utils/reading/readingSession'
import { rollOverToday, addSessionDays } from '@/utils/reading/today'
import { usePositionInBook } from '../progress/usePositionInBook'

/** What counts while nothing is known of the day. */
const unknownDay: TodayStatus = {
  date: '', minutes: 0, goalMinutes: 20, minutesLeft: 20, stampMinutes: 20, stamped: false, currentStreak: 0,
}

/** What a session was worth, and where in the book it ended. */
export function useSessionSummary(userBookId: Id) {
  const router = useRouter()
  const leave = useGoBack()
  const ui = useUiStore()
  const library = useLibraryStore()

  const auth = useAuthStore()
  const readerId = auth.me?.id ?? ''
  const state = loadSessionState(userBookId, readerId)
  // Another window may have begun the next one just now: that one runs on.
  const session = state && isStopped(state) ? state : null
  const clockMinutes = session ? Math.round(sessionElapsedMs(session) / 60_000) : 0

  /** Of a forgotten clock the server hears nothing until the reader has said how long they read. */
  const mustConfirmMinutes = session !== null && isImplausiblyLong(session)
  /** The session as the reader has confirmed it, if the page was reloaded before that had arrived. */
  const unsent = session && findUnsentSession(readerId, session.sessionId)
  const suggestsGoal = session !== null && !unsent && ranOvernight(session)
  const minutesRead = ref(suggestsGoal ? auth.settings?.dailyGoalMinutes ?? 20 : clockMinutes)
  const read = computed(() => session && mustConfirmMinutes ? withMinutesRead(session, minutesRead.value) : session)
  const counted = computed(() => read.value && isLongEnoughToSave(read.value) ? read.value : null)

  /** The server's answer, also when the device has sent the session by itself as soon as it was online again. */
  const saved = computed(() => {
    const answer = library.stopped[userBookId]
    return answer && answer.session.id === session?.sessionId ? answer : null
  })
  onScopeDispose(() => { delete library.stopped[userBookId] })

  const book = computed(() => library.books.get(userBookId))
  const place = usePositionInBook(
    () => book.value, () => saved.value?.session.endPage ?? unsent?.endPage ?? session?.startPage,
  )

  const minutes = computed(() => {
    if (saved.value) return Math.round(saved.value.session.durationS / 60)
    return mustConfirmMinutes ? minutesRead.value : clockMinutes
  })
  /** The days to which the session belongs. With a forgotten clock they may be long ago, and follow the minutes. */
  const days = computed<ReturnType<typeof daysRead>>(() =>
    read.value ? daysRead(read.value) : [{ localDate: dayKey(), durationS: 0 }])
  const lastDay = computed(() => days.value[0].localDate)
  const firstDay = computed(() => days.value.at(-1)?.localDate ?? lastDay.value)
  /** What of it belongs to the evening before midnight, and counts there. Who pauses for days has read earlier, too. */
  const minutesBeforeMidnight = computed(() => {
    const evening = days.value.find(({ localDate }) => localDate === addDays(lastDay.value, -1))
    return Math.round((evening?.durationS ?? 0) / 60)
  })
  const homes = serverRecords((date: Day) => call('GET /home', { query: { date } }))
  watch(firstDay, date => homes.load(date).catch(ui.refreshError))
  /** With this session, be it saved or not. */
  const today = computed(() => {
    if (saved.value) return saved.value.today
    const known = (mustConfirmMinutes && homes.values.value[firstDay.value]) || library.home
    if (mustConfirmMinutes || !known) return addSessionDays(known?.today ?? unknownDay, days.value)
    return rollOverToday(known.today, lastDay.value)
  })

  const saveAtOnce = () => counted.value && !saved.value && library.saveSession(counted.value)

  async function open() {
    try {
      // The session is kept even if nothing else can be had.
      await Promise.all([
        mustConfirmMinutes ? homes.load(firstDay.value) : saveAtOnce(),
        library.get(userBookId),
        library.home?.today.date !== dayKey() && library.loadHome(),
      ])
    } catch (error) {
      if (counted.value && isNotFound(error)) giveUp()
      else if (isNetworkError(error)) ui.refreshError(error) // The banner says enough.
      else ui.apiError(error)
    }
  }

  /** Who has gone back, or has another window, may have ended this session there, and be reading on already. */
  const isOnDevice = () => session !== null && loadSessionState(userBookId, readerId)?.sessionId === session.sessionId
  const forget = () => { if (isOnDevice()) saveSessionState(null, userBookId) }

  /** The book has left the library, and its sessions with it. */
  function giveUp() {
    forget()
    ui.toast('session.bookGone')
    leave('/home')
  }

  async function savePlace() {
    const { page, percent } = place.changedPosition.value
    // Another window may have been told how long it was: that holds.
    const isAnswered = mustConfirmMinutes && !saved.value && !isOnDevice()
    if (counted.value && !isAnswered) {
      const endPage = place.page.value
      // Now that its minutes are known, it is a session like any other.
      if (mustConfirmMinutes && isOnDevice()) saveSessionState(counted.value, userBookId)
      const isSaved = saved.value?.session.endPage === endPage
        && (percent === undefined || percent === saved.value.userBook.percent)
      if (!isSaved) await library.saveSession(counted.value, endPage, percent)
    } else if (percent !== undefined || (page !== undefined && page !== book.value?.progressPage)) {
      await library.progress(userBookId, page, 0, percent)
    }
  }

  function finishBook() {
    // Whoever says so after midnight has finished it on the evening before, unless another device knows the day. But no
    // book is finished before it was begun.
    const isLate = counted.value && book.value?.status !== 'read' && lastDay.value === addDays(dayKey(), -1)
      && (book.value?.startedOn ?? '') <= lastDay.value
    return library.patch(userBookId, { status: 'read', ...(isLate && { finishedOn: lastDay.value }) })
  }

  const { busy, run } = useAction(async (bookFinished: boolean) => {
    await savePlace().catch(error => {
      // A book can't be finished without a connection. But its session is kept, and sent as soon as there is one.
      if (bookFinished || !willBeRetried(error)) throw error
      ui.toast('session.kept', 'info')
    })
    if (bookFinished) await finishBook()
    // Not sooner: loaded anew meanwhile, this page would know of no minutes.
    forget()
  }, {
    onSuccess: (_, bookFinished) => bookFinished ? router.replace(`/reading/${userBookId}/finished`) : leave('/home'),
    handleError: error => {
      if (!isNotFound(error)) return false
      giveUp()
      return true
    },
  })

  const setPageCount = (pageCount: number) => library.patch(userBookId, { pageCount }).catch(ui.apiError)

  return {
    book, minutes, minutesBeforeMidnight, saved, today, ...place, mustConfirmMinutes, minutesRead, open, busy,
    setPageCount,
    done: () => run(false), saveAndFinishBook: () => run(true),
  }
}
