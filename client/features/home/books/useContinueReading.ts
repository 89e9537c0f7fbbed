import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { Id } from '@contract/records'
import { ignoreRefusal } from '@/core/faults'
import { runningSessions } from '@/core/sessionTimerStorage'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useHomeBooks } from './useHomeBooks'

/** The books that one tap leads on in: first those whose clocks run, whatever else stands on the home screen. */
export function useContinueReading() {
  const library = useLibraryStore()
  const readerId = useAuthStore().me?.id ?? ''
  const { onHome } = useHomeBooks()

  const running = ref(runningSessions(readerId))
  // Another window may stop one.
  useEventListener(window, 'storage', () => { running.value = runningSessions(readerId) })
  for (const { userBookId } of running.value) library.get(userBookId).catch(ignoreRefusal)

  const books = computed(() => {
    const timed = running.value.flatMap(({ userBookId }) => library.books.get(userBookId) ?? [])
    return [...timed, ...onHome.value.filter(book => !timed.includes(book))]
  })
  const sessionOf = (userBookId: Id) => running.value.find(session => session.userBookId === userBookId)

  return { books, sessionOf }
}
