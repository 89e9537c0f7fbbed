import { computed, ref, type Ref } from 'vue'
import type { HomeBooks, HomeData, Id, TodayStatus, UserBook } from '@contract/records'
import { apiRequest } from '@/core/api'
import { answersInOrder, type FreshAnswers } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { dayKey } from '@/utils/dates/days'

interface Library {
  books: Ref<Record<Id, UserBook>>
  withChanges: (book: UserBook) => UserBook
  ask: FreshAnswers['ask']
  write: <Answer>(path: string, method: string, body?: object) => Promise<Answer>
}

/** The part of the library that the home screen shows. */
export function useHome({ books, withChanges, ask, write }: Library) {
  const home = ref<HomeData | null>(null)
  const homeBooks = ref<HomeBooks | null>(null)
  const loads = ref(0)
  const homeLoading = computed(() => loads.value > 0)

  const reading = computed(() => (home.value?.reading ?? [])
    .map(book => books.value[book.id] ?? book)
    .filter(book => book.status === 'reading'))

  const takeTurn = answersInOrder()
  const choice = computed<HomeBooks>({
    get: () => homeBooks.value ?? { automatic: null, chosen: [] },
    set: next => { homeBooks.value = next },
  })
  let choices = new OptimisticSequencer<HomeBooks>()
  let inOrder = oneByOne()

  function emptyHome() {
    home.value = null
    homeBooks.value = null
    loads.value = 0
    choices = new OptimisticSequencer()
    inOrder = oneByOne()
  }

  const loadHome = (date = dayKey()) => dedupeDuringLaunch(`home:${date}`, async () => {
    const isNews = takeTurn()
    loads.value++
    try {
      const [data, chosen] = await ask(() => Promise.all([
        apiRequest<HomeData>(`/home?date=${date}`),
        apiRequest<HomeBooks>('/home/books'),
      ]))
      if (isNews()) {
        home.value = data
        choice.value = choices.refresh(choice.value, chosen)
        for (const book of data.reading) books.value[book.id] = withChanges(book)
      }
      return data
    } finally {
      loads.value--
    }
  })

  /** Chooses up to two books for the home screen. */
  const setHomeBooks = (chosen: Id[]) => patchOptimistically(choices, choice, { chosen }, () =>
    inOrder(() => write<HomeBooks>('/home/books', 'PUT', { chosen })))

  function setToday(today: TodayStatus) {
    if (!home.value) return
    // A session that arrives late tells of an earlier day.
    if (today.date >= home.value.today.date) home.value.today = today
    const day = home.value.week.find(({ date }) => date === today.date)
    if (!day) return
    day.minutes = today.minutes
    if (today.stamped) day.state = 'stamp'
  }

  /** Puts a book that is being read on the home screen, and takes any other off. */
  function showOnHome(book: UserBook) {
    if (!home.value) return
    const list = home.value.reading
    const index = list.findIndex(({ id }) => id === book.id)
    if (book.status !== 'reading') home.value.reading = list.filter(({ id }) => id !== book.id)
    else if (index < 0) list.unshift(book)
    else list[index] = book

    // The server will suggest what was read last. Until it does, one tap on home would lead on in another book.
    const suggested = list.find(({ id }) => id === homeBooks.value?.automatic)
    const isNewest = (book.lastReadAt ?? '') > (suggested?.lastReadAt ?? '')
    if (homeBooks.value && book.status === 'reading' && isNewest) {
      homeBooks.value = { ...homeBooks.value, automatic: book.id }
    }
  }

  function dropFromHome(id: Id) {
    if (home.value) home.value.reading = home.value.reading.filter(book => book.id !== id)
    if (!homeBooks.value) return
    const { automatic, chosen } = homeBooks.value
    homeBooks.value = { automatic: automatic === id ? null : automatic, chosen: chosen.filter(other => other !== id) }
  }

  return {
    home, homeBooks, homeLoading, reading,
    loadHome, setHomeBooks, setToday, showOnHome, dropFromHome, emptyHome,
  }
}
