import { computed, ref, shallowRef, type Ref } from 'vue'
import type { HomeBooks, HomeData, Id, TodayStatus, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { responsesInOrder, type StaleGuard } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import type { ReadingEntry } from '@/core/outbox'
import { dayKey } from '@/utils/dates/days'
import { bookStatusChanged, booksChanged, personBlocked, type BookStatusChange } from '../events'
import { serverRecord } from '../serverRecord'
import { withToday, withUnsentMinutes } from './unsent'

interface Library {
  unsent: Ref<ReadingEntry[]>
  books: Ref<ReadonlyMap<Id, UserBook>>
  mergeBooks: (told: readonly UserBook[]) => unknown
  pendingStatusChanges: () => BookStatusChange[]
  loadFresh: StaleGuard['loadFresh']
}

/** The part of the library that the home screen shows. */
export function useHome({ unsent, books, mergeBooks, pendingStatusChanges, loadFresh }: Library) {
  /** As the server told it; what has become of its books since then, `reading` says. */
  const toldHome = shallowRef<HomeData | null>(null)
  const home = computed(() => toldHome.value && withUnsentMinutes(toldHome.value, unsent.value))
  const choice = serverRecord(() => call('GET /home/books'))
  booksChanged.on(choice.invalidate)
  const loads = ref(0)
  const homeLoading = computed(() => loads.value > 0)

  const reading = computed(() => (home.value?.reading ?? [])
    .flatMap(({ id }) => books.value.get(id) ?? [])
    .filter(({ status }) => status === 'reading'))

  /** The server suggests what was read last. Until it does, one tap on home would lead on in another book. */
  const suggested = computed(() => reading.value.reduce<UserBook | undefined>(
    (latest, book) => (book.lastReadAt ?? '') > (latest?.lastReadAt ?? '') ? book : latest,
    reading.value.find(({ id }) => id === choice.value.value?.automatic),
  ))
  const homeBooks = computed<HomeBooks | null>(() => toldHome.value && choice.value.value && {
    automatic: suggested.value?.id ?? null,
    chosen: choice.value.value.chosen.filter(id => reading.value.some(book => book.id === id)),
  })

  const startCall = responsesInOrder()

  personBlocked.on(id => { toldHome.value &&= withoutLinesOf(id, toldHome.value) })

  function emptyHome() {
    toldHome.value = null
    loads.value = 0
  }

  const loadHome = (date = dayKey()) => dedupeDuringLaunch(`home:${date}`, async () => {
    const isNews = startCall()
    loads.value++
    try {
      const [data] = await Promise.all([loadFresh(() => call('GET /home', { query: { date } })), choice.load()])
      if (isNews()) {
        mergeBooks(data.reading)
        toldHome.value = data
        pendingStatusChanges().forEach(follow)
      }
      return data
    } finally {
      loads.value--
    }
  })

  /** Chooses up to two books for the home screen. */
  const setHomeBooks = (chosen: Id[]) =>
    choice.change({ chosen }, () => call('PUT /home/books', { body: { chosen } }))

  /**
   * Takes in a day as the server tells it, with the book whose reading is in it. What has been sent may have begun the
   * evening before, of which the answer tells nothing.
   */
  function setToday(today: TodayStatus, read?: UserBook, sent: readonly ReadingEntry[] = []) {
    if (!toldHome.value) return
    const home = withUnsentMinutes(toldHome.value, sent)
    const reading = home.reading.filter(({ id }) => id !== read?.id)
    toldHome.value = withToday({ ...home, ...(read && { reading: [read, ...reading] }) }, today)
  }

  /** A book that the reader begins stands first. */
  function follow({ book }: BookStatusChange) {
    if (!toldHome.value || book.status !== 'reading') return
    const { reading } = toldHome.value
    if (!reading.some(({ id }) => id === book.id)) toldHome.value = { ...toldHome.value, reading: [book, ...reading] }
  }
  bookStatusChanged.on(follow)

  return { home, homeBooks, homeLoading, reading, loadHome, setHomeBooks, setToday, emptyHome }
}

function withoutLinesOf(friend: Id, home: HomeData): HomeData {
  const friends = home.badges.friends.filter(({ user }) => user.id !== friend)
  return { ...home, badges: { ...home.badges, friends } }
}
