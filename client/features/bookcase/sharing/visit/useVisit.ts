import { ref, shallowRef, watch } from 'vue'
import type { MemberCase, PublicCase } from '@contract/records'
import { takeWantedBook } from '@/components/bookcase/visit/wantedBook'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { shareTokenPattern } from '@/core/shareLinks'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useUiStore } from '@/stores/ui'
import { useAddToTbr } from './useVisitedBook'

/** Loads the bookcase behind a share link, for guests and for signed-in readers. */
export function useVisit(token: string) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const addWantedBook = useAddWantedBook()

  const status = ref<'loading' | 'gone' | 'shared' | 'public' | 'error'>('loading')
  const memberCase = shallowRef<MemberCase | null>(null)
  const publicCase = shallowRef<PublicCase | null>(null)

  async function load() {
    if (!shareTokenPattern.test(token)) {
      status.value = 'gone'
      return
    }
    status.value = 'loading'
    try {
      await loadCase()
    } catch (error) {
      const isGone = error instanceof ApiError && error.status === 404
      status.value = isGone ? 'gone' : 'error'
      if (!isGone) ui.apiError(error)
    }
    if (auth.signedIn && status.value !== 'error') await addWantedBook(memberCase.value)
  }

  async function loadCase() {
    if (auth.signedIn) {
      memberCase.value = await call('GET /k/:token', { params: { token } })
      status.value = 'shared'
    } else {
      publicCase.value = await call('GET /public/k/:token', { params: { token } })
      status.value = 'public'
    }
  }

  void load()
  // If the sign-in session ends, show the page as for guests.
  watch(() => auth.signedIn, load)
  useAutoRefetch(() => status.value === 'error' && load())

  return { status, memberCase, publicCase, load }
}

/** Adds the book that a guest wanted before signing in, even if the link was renewed since. */
function useAddWantedBook() {
  const ui = useUiStore()
  const addToTbr = useAddToTbr()

  return async (memberCase: MemberCase | null) => {
    const id = takeWantedBook()
    if (!id) return
    try {
      const bookInCase = memberCase?.books.find(({ book }) => book.id === id)?.book
      const book = bookInCase ?? await call('GET /books/:id', { params: { id } })
      const isInLibrary = !!book.myStatus
      if (!isInLibrary) await addToTbr(book)
    } catch (error) {
      ui.apiError(error)
    }
  }
}
