/*
 * Holds the state of a form that plans a buddy read: the book, friends, start day and pace. A
 * friend and the book can be named in the URL query, and their loading starts during setup.
 * `invite` hands the current values to the shared reads store, then opens the page of the read it
 * returns. The start day and the book have their own helpers, because both can change without
 * input from the reader.
 */
import { ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, Day, Id } from '@contract/records'
import { call } from '@/core/call'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { firstQueryValue } from '@/utils/browser/query'
import { dayKey, mondayOnOrAfter } from '@/utils/dates/days'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { defaultChapterCount } from '@/utils/social/sharedReads'
import { useBookPicker } from '../useBookPicker'
import { useFriendChoice } from '../useFriends'
import { useSocialAction } from '../useSocialAction'

/** Form for a new buddy read. */
export function useBuddyPlan() {
  const { query } = useRoute()
  const router = useRouter()
  const ui = useUiStore()
  const groupReads = useSharedReadsStore()

  const startsOn = useStartDay()
  const chaptersPerWeek = ref(6)
  const paceEnabled = ref(true)
  const lockChapters = ref(true)

  const {
    friends, failed, load: loadFriends, chosenIds: chosenFriendIds, chosenNames,
  } = useFriendChoice(firstQueryValue(query.with))
  function toggleFriend(id: Id) {
    const isChosen = chosenFriendIds.value.includes(id)
    // Assigns a new array instead of changing the old one. Friends are added at the end: with a
    // and b chosen, toggling a gives b, and toggling it again gives b, a.
    chosenFriendIds.value = isChosen
      ? chosenFriendIds.value.filter(chosenId => chosenId !== id)
      : [...chosenFriendIds.value, id]
  }

  const requestedBookId = firstQueryValue(query.book)
  const { book, chapterCount, selectBook, loadRequestedBook } = useBookChoice(requestedBookId)
  // A book named in the URL keeps the picker from opening by itself, even while that book is still
  // loading.
  const isPickingBook = useBookPicker(friends, book, !!requestedBookId)

  /** Loads the friends and the preselected book again, for example after a failure. */
  const load = () => Promise.all([loadFriends(), loadRequestedBook()])

  const { busy, run: invite } = useSocialAction(async () => groupReads.start({
    bookId: book.value?.id ?? '',
    friendIds: chosenFriendIds.value,
    startsOn: startsOn.value,
    chapterCount: chapterCount.value,
    paceEnabled: paceEnabled.value,
    chaptersPerWeek: chaptersPerWeek.value,
    lockChapters: lockChapters.value,
    today: dayKey(),
  }), ({ id, startedByFriend }) => {
    // A friend may already have started this read. The returned id is opened in both cases, and
    // just the message differs.
    if (startedByFriend) ui.toast('social.g5.alreadyPlanned', 'info')
    else ui.toast('social.g5.invited', 'info', { names: chosenNames.value })
    // Replaces the history entry, so going back doesn't reopen the form of a read that already
    // exists.
    return router.replace(`/buddy/read/${id}`)
  })

  return {
    book, selectBook, isPickingBook, friends, failed, load, chosenFriendIds, toggleFriend, chosenNames, startsOn,
    chapterCount, chaptersPerWeek, paceEnabled, lockChapters, busy, invite,
  }
}

function useStartDay() {
  // Today if it is a Monday, otherwise the next one: Wednesday 5 March 2025 gives Monday 10 March.
  // Days are text with the year first, so `<` compares them by date. A start day that is still
  // ahead is left as it is.
  const startsOn = ref<Day>(mondayOnOrAfter(dayKey()))
  // Keep the start day out of the past if the form stays open past midnight.
  watch(useCurrentTime(), () => { if (startsOn.value < dayKey()) startsOn.value = dayKey() })
  return startsOn
}

/** Book to read, and its number of chapters. The book can be preselected in the URL. */
function useBookChoice(requestedBookId: Id | undefined) {
  const social = useSocialStore()
  const book = shallowRef<Book | null>(null)
  // Used until a book is chosen.
  const chapterCount = ref(20)

  // Each selection sets the chapter count again from the pages of the book, which replaces a
  // number the reader entered before.
  function selectBook(selectedBook: Book) {
    book.value = selectedBook
    chapterCount.value = defaultChapterCount(selectedBook.pages)
  }

  async function loadRequestedBook() {
    // Saves a request when a book is already chosen. The second check, after the response, covers
    // a choice made while the request was under way.
    if (!requestedBookId || book.value) return
    try {
      const requestedBook = await call('GET /books/:id', { params: { id: requestedBookId } })
      if (!book.value) selectBook(requestedBook) // The reader may already have chosen another book.
    } catch (error) {
      // The book stays null after an error, so a refetch or `load` can request it again.
      social.error(error)
    }
  }
  void loadRequestedBook()
  useAutoRefetch(loadRequestedBook)

  return { book, chapterCount, selectBook, loadRequestedBook }
}
