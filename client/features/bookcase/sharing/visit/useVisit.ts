/*
 * Fetches a shared bookcase by its token, through one endpoint for signed-in readers and another
 * for guests, and keeps the outcome in `status`. Loading runs at once, again whenever `signedIn`
 * changes, and on automatic refetches while the status is `error`. After a signed-in load that got
 * a response, the book chosen as a guest goes to the TBR unless it already has a status.
 */
import { ref, shallowRef, watch } from 'vue'
import type { MemberCase, PublicCase } from '@contract/records'
import { takeBookChosenAsGuest } from '@/components/bookcase/visit/bookChosenAsGuest'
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
  const addBookChosenAsGuest = useAddBookChosenAsGuest()

  const status = ref<'loading' | 'gone' | 'member' | 'public' | 'error'>('loading')
  const memberCase = shallowRef<MemberCase | null>(null)
  const publicCase = shallowRef<PublicCase | null>(null)

  async function load() {
    const isValidLink = shareTokenPattern.test(token)
    if (!isValidLink) {
      status.value = 'gone'
      return
    }
    await loadCase()
    // A 404 counts as a response, so the chosen book is added even if the link is gone. After
    // another error the book isn't taken, so a later load can still add it.
    const hasResponse = status.value !== 'error'
    if (auth.signedIn && hasResponse) await addBookChosenAsGuest(memberCase.value)
  }

  async function loadCase() {
    status.value = 'loading'
    try {
      if (auth.signedIn) {
        memberCase.value = await call('GET /k/:token', { params: { token } })
        status.value = 'member'
      } else {
        publicCase.value = await call('GET /public/k/:token', { params: { token } })
        status.value = 'public'
      }
    } catch (error) {
      // Only a 404 means that the link is gone. It gets no error message and no automatic reload.
      const isGone = error instanceof ApiError && error.status === 404
      status.value = isGone ? 'gone' : 'error'
      if (!isGone) ui.apiError(error)
    }
  }

  void load()
  // If the sign-in session ends, show the page as for guests.
  watch(() => auth.signedIn, load)
  useAutoRefetch(() => status.value === 'error' && load())

  return { status, memberCase, publicCase, load }
}

/** Adds the book that the reader chose before signing in, even if the link was renewed since. */
function useAddBookChosenAsGuest() {
  const ui = useUiStore()
  const addToTbr = useAddToTbr()

  return async (memberCase: MemberCase | null) => {
    const id = takeBookChosenAsGuest()
    if (!id) return
    try {
      // The object from the loaded case is preferred, because `addToTbr` writes the new status
      // into the object that it receives, and the case then carries it too.
      const bookInCase = memberCase?.books.find(({ book }) => book.id === id)?.book
      const book = bookInCase ?? await call('GET /books/:id', { params: { id } })
      const isInLibrary = !!book.myStatus
      if (!isInLibrary) await addToTbr(book)
    } catch (error) {
      ui.apiError(error)
    }
  }
}
