/*
 * Holds the state of a form that sends one book, with a message, to the chosen friends. A friend
 * and a book can be named in the URL query, and their loading starts as soon as the form is set
 * up. The book goes through `useBookChoice`, the picker opens itself if the URL names no book, and
 * `send` posts what the refs hold at that moment. After success a toast names the friends and the
 * page changes.
 */
import { ref, shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, BookDetail, Id } from '@contract/records'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { firstQueryValue } from '@/utils/browser/query'
import { useBookPicker } from '../useBookPicker'
import { useFriendChoice } from '../useFriends'
import { useSocialAction } from '../useSocialAction'

/** Form for recommending a book to friends. */
export function useRecommendation() {
  const { query } = useRoute()
  const router = useRouter()
  const ui = useUiStore()
  const {
    friends, failed, load: loadFriends, chosenIds: chosenFriendIds, chosenNames: friendNames,
  } = useFriendChoice(firstQueryValue(query.to))

  const requestedBookId = firstQueryValue(query.book)
  const { book, selectBook, loadRequestedBook } = useBookChoice(requestedBookId)
  const isPickingBook = useBookPicker(friends, book, !!requestedBookId)

  const message = ref('')
  const suggestBuddy = ref(true)

  /** Loads the friends and the preselected book again, for example after a failure. */
  const load = () => Promise.all([loadFriends(), loadRequestedBook()])

  const { busy, run: send } = useSocialAction(async () => {
    if (!book.value) return
    await call('POST /social/recommendations', {
      body: {
        bookId: book.value.id,
        to: chosenFriendIds.value,
        message: message.value.trim(),
        suggestBuddy: suggestBuddy.value,
      },
    })
  }, () => {
    ui.toast('social.g4.sent', 'info', { names: friendNames.value })
    // Replaces the history entry, so going back doesn't return to the form that was just sent.
    return router.replace('/buddy')
  })

  return {
    friends, failed, load, book, isPickingBook, selectBook, chosen: chosenFriendIds, names: friendNames, message,
    suggestBuddy, busy, send,
  }
}

/** Book to recommend. It can be preselected in the URL. */
function useBookChoice(requestedBookId: Id | undefined) {
  const social = useSocialStore()
  const book = shallowRef<BookDetail | null>(null)
  // Guards against answers in the wrong order: if book A is picked and then B, a late response for
  // A fails its `isNewest` check and B stays.
  const startCall = latestOnly()

  async function selectBook({ id }: Pick<Book, 'id'>) {
    const isNewest = startCall()
    try {
      const loadedBook = await call('GET /books/:id', { params: { id } })
      if (isNewest()) book.value = loadedBook
    } catch (error) {
      // The error ends here, so `load` doesn't reject because of the book. An error for a choice
      // that was replaced shows no message.
      if (isNewest()) social.error(error)
    }
  }

  async function loadRequestedBook() {
    // Once a book is set, a refetch or `load` leaves it alone. After a failure it is still null,
    // so the next refetch tries again.
    if (requestedBookId && !book.value) await selectBook({ id: requestedBookId })
  }
  void loadRequestedBook()
  useAutoRefetch(loadRequestedBook)

  return { book, selectBook, loadRequestedBook }
}
