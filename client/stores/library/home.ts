import { computed, ref, shallowRef, type Ref } from 'vue'
import type { HomeBooks, HomeData, Id, TodayStatus, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { responsesInOrder, type StaleGuard } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import type { ReadingEntry } from '@/core/outbox'
import { dayKey } from '@/utils/dates/days'
import { bookStatusChanged, booksChanged, personBlocked, type BookStatusChange } from '../events'
import { serverRecord } from '../serverRecord'
import { withDayStatus, withMinutesOf } from './unsent'

interface Library {
  unsent: Ref<ReadingEntry[]>
  books: Ref<ReadonlyMap<Id, UserBook>>
  mergeBooks: (loaded: readonly UserBook[]) => unknown
  pendingStatusChanges: () => BookStatusChange[]
  loadFresh: StaleGuard['loadFresh']
}

/** The library data that the home page shows. */
export function useHome({ unsent, books, mergeBooks, pendingStatusChanges, loadFresh }: Library) {
  /** The latest response. For the current state of its books, use `reading`. */
  const loadedHome = shallowRef<HomeData | null>(null)
  const home = computed(() => loadedHome.value && withMinutesOf(loadedHome.value, unsent.value))
  const pendingLoads = ref(0)
  const homeLoading = computed(() => pendingLoads.value > 0)

  const reading = computed(() => (home.value?.reading ?? [])
    .flatMap(({ id }) => books.value.get(id) ?? [])
    .filter(({ status }) => status === 'reading'))

  const { currentChoice, loadHomeChoice, setHomeBooks } = useHomeChoice(reading)
  const homeBooks = computed(() => loadedHome.value && currentChoice.value)

  const startCall = responsesInOrder()

  personBlocked.on(id => { loadedHome.value &&= withoutBadgesOf(id, loadedHome.value) })

  function clearHome() {
    loadedHome.value = null
    pendingLoads.value = 0
  }

  const loadHome = (date = dayKey()) => dedupeDuringLaunch(`home:${date}`, async () => {
    const acceptInOrder = startCall()
    pendingLoads.value++
    try {
      const [data] = await Promise.all([loadFresh(() => call('GET /home', { query: { date } })), loadHomeChoice()])
      if (acceptInOrder()) {
        mergeBooks(data.reading)
        loadedHome.value = data
        pendingStatusChanges().forEach(addIfStarted)
      }
      return data
    } finally {
      pendingLoads.value--
    }
  })

  /**
   * Updates a day and the book that was read on it. `sentReadings` may have begun the day before, which the response
   * doesn't include, so their minutes are added here.
   */
  function setToday(today: TodayStatus, book?: UserBook, sentReadings: readonly ReadingEntry[] = []) {
    if (!loadedHome.value) return
    const homeWithSent = withMinutesOf(loadedHome.value, sentReadings)
    const otherBooks = homeWithSent.reading.filter(({ id }) => id !== book?.id)
    const booksBeingRead = book ? [book, ...otherBooks] : otherBooks
    loadedHome.value = withDayStatus({ ...homeWithSent, reading: booksBeingRead }, today)
  }

  /** Adds a book that the reader has just started to the front of the list. */
  function addIfStarted({ book }: BookStatusChange) {
    if (!loadedHome.value || book.status !== 'reading') return
    const { reading } = loadedHome.value
    if (reading.some(({ id }) => id === book.id)) return
    loadedHome.value = { ...loadedHome.value, reading: [book, ...reading] }
  }
  bookStatusChanged.on(addIfStarted)

  return { home, homeBooks, homeLoading, reading, loadHome, setHomeBooks, setToday, clearHome }
}

/** The books that the reader has chosen for the home page, and the book to show if there are none. */
function useHomeChoice(reading: Readonly<Ref<readonly UserBook[]>>) {
  const { value: savedChoice, load, change, invalidate } = serverRecord(() => call('GET /home/books'))
  booksChanged.on(invalidate)

  /** The book that was read last. The server's suggestion is only a fallback, since reading makes it stale. */
  function findLastReadBook(serverSuggestion: Id | null) {
    let lastReadBook = reading.value.find(({ id }) => id === serverSuggestion)
    for (const book of reading.value) {
      if ((book.lastReadAt ?? '') > (lastReadBook?.lastReadAt ?? '')) lastReadBook = book
    }
    return lastReadBook
  }

  const currentChoice = computed<HomeBooks | null>(() => savedChoice.value && {
    automatic: findLastReadBook(savedChoice.value.automatic)?.id ?? null,
    chosen: savedChoice.value.chosen.filter(id => reading.value.some(book => book.id === id)),
  })

  /** Saves the reader's choice of up to two books for the home page. */
  const setHomeBooks = (chosen: Id[]) => change({ chosen }, () => call('PUT /home/books', { body: { chosen } }))

  return { currentChoice, loadHomeChoice: load, setHomeBooks }
}

function withoutBadgesOf(friendId: Id, home: HomeData): HomeData {
  const friends = home.badges.friends.filter(({ user }) => user.id !== friendId)
  return { ...home, badges: { ...home.badges, friends } }
}
