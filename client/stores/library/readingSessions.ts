import { ref, type Ref } from 'vue'
import type { Id, SessionResult, TodayStatus, UserBook } from '@contract/records'
import { isGone } from '@/core/api'
import { sessionSender, unsentSessions, type SentSession } from '@/core/sendSession'
import { sessionRecord, type StoppedSession } from '@/utils/reading/readingSession'
import { booksChanged } from '../channel'
import { withUnsentPlaces } from './unsent'

interface Library {
  unsent: Ref<SentSession[]>
  books: Ref<ReadonlyMap<Id, UserBook>>
  setBooks: (records: readonly UserBook[]) => void
  keepBooks: (told: readonly UserBook[]) => unknown
  setToday: (today: TodayStatus, read: UserBook) => void
}

/** The reader's sessions: each counts on the device at once, and is sent until the server has confirmed it. */
export function useSessions({ unsent, books, setBooks, keepBooks, setToday }: Library) {
  /** The latest answer to a session with each book; the summary takes its entry. */
  const stopped = ref<Record<Id, SessionResult>>({})
  let sender = sessionSender(take)

  function emptySessions() {
    stopped.value = {}
    unsent.value = []
    sender = sessionSender(take)
  }

  function take(result: SessionResult, readerId: Id) {
    unsent.value = unsentSessions(readerId)
    void booksChanged.trigger()
    stopped.value[result.userBook.id] = result
    keepBooks([result.userBook])
    setToday(result.today, result.userBook)
  }

  async function send(readerId: Id, session: SentSession): Promise<SessionResult> {
    const answer = sender(readerId, session)
    unsent.value = unsentSessions(readerId)
    const book = books.value.get(session.userBookId)
    if (book) setBooks([withUnsentPlaces(book, unsent.value)])
    try {
      return await answer
    } catch (error) {
      if (isGone(error)) unsent.value = unsentSessions(readerId)
      throw error
    }
  }

  /** Saves a stopped session, or another place where it ended. Without an answer the device keeps it. */
  const saveSession = (state: StoppedSession, endPage: number, percent?: number) =>
    send(state.readerId, sessionRecord(state, endPage, percent))

  /** Sends what the device still keeps of a reader. Yields the sessions given up because their book is gone. */
  async function sendUnsentSessions(readerId: Id): Promise<SentSession[]> {
    const lost: SentSession[] = []
    for (const { id } of unsentSessions(readerId)) {
      // Meanwhile it may have arrived, or been given another end page.
      const session = unsentSessions(readerId).find(unsent => unsent.id === id)
      if (session) await send(readerId, session).catch(error => { if (isGone(error)) lost.push(session) })
    }
    return lost
  }

  return { stopped, saveSession, sendUnsentSessions, emptySessions }
}
