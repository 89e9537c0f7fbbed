import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { ignoreApiError } from '@/core/logErrors'
import { runningSessions, unconfirmedSessions } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useHomeBooks } from './useHomeBooks'

/** Lists the books to continue on home. Those with a running or unconfirmed session come first and are always shown. */
export function useContinueReading() {
  const library = useLibraryStore()
  const readerId = useAuthStore().me?.id ?? ''
  const { onHome } = useHomeBooks()

  const loadSessions = () => [...runningSessions(readerId), ...unconfirmedSessions(readerId)]
  const sessions = ref(loadSessions())
  // Another window may stop or save a session.
  useEventListener(window, 'storage', () => { sessions.value = loadSessions() })
  for (const { userBookId } of sessions.value) library.get(userBookId).catch(ignoreApiError)

  const books = computed(() => {
    const booksInSession = sessions.value.flatMap(({ userBookId }) => library.books.get(userBookId) ?? [])
    return [...booksInSession, ...onHome.value.filter(book => !booksInSession.includes(book))]
  })
  const sessionOf = (userBookId: Id) => sessions.value.find(session => session.userBookId === userBookId)

  return { books, sessionOf }
}
