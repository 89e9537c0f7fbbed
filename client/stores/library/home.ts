import { computed, ref, shallowRef, type Ref } from 'vue'
import type { HomeBooks, HomeData, Id, TodayStatus, UserBook } from '@contract/records'
import { call } from '@/core/call'
import { answersInOrder, type FreshAnswers } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import type { SentSession } from '@/core/sendSession'
import { dayKey } from '@/utils/dates/days'
import { bookMoved, personBlocked, type MovedBook } from '../channel'
import { withToday, withUnsentMinutes } from './unsent'

interface Library {
  unsent: Ref<SentSession[]>
  books: Ref<ReadonlyMap<Id, UserBook>>
  keepBooks: (told: readonly UserBook[]) => unknown
  movesUnderWay: () => MovedBook[]
  ask: FreshAnswers['ask']
  changing: <Answer>(change: Promise<Answer>) => Promise<Answer>
}

/** The part of the library that the home screen shows. */
export function useHome({ unsent, books, keepBooks, movesUnderWay, ask, changing }: Library) {
  /** As the server told it; what has become of its books since then, `reading` says. */
  const toldHome = shallowRef<HomeData | null>(null)
  const home = computed(() => toldHome.value && withUnsentMinutes(toldHome.value, unsent.value))
  const told = ref<HomeBooks | null>(null)
  const loads = ref(0)
  const homeLoading = computed(() => loads.value > 0)

  const reading = computed(() => (home.value?.reading ?? [])
    .flatMap(({ id }) => books.value.get(id) ?? [])
    .filter(({ status }) => status === 'reading'))

  /** The server suggests what was read last. Until it does, one tap on home would lead on in another book. */
  const suggested = computed(() => reading.value.reduce<UserBook | undefined>(
    (latest, book) => (book.lastReadAt ?? '') > (latest?.lastReadAt ?? '') ? book : latest,
    reading.value.find(({ id }) => id === told.value?.automatic),
  ))
  const homeBooks = computed<HomeBooks | null>(() => told.value && {
    automatic: suggested.value?.id ?? null,
    chosen: told.value.chosen.filter(id => reading.value.some(book => book.id === id)),
  })

  const takeTurn = answersInOrder()
  const choice = computed<HomeBooks>({
    get: () => told.value ?? { automatic: null, chosen: [] },
    set: next => { told.value = next },
  })
  let choices = new OptimisticSequencer<HomeBooks>()
  let inOrder = oneByOne()

  personBlocked.on(id => { toldHome.value &&= withoutLinesOf(id, toldHome.value) })

  function emptyHome() {
    toldHome.value = null
    told.value = null
    loads.value = 0
    choices = new OptimisticSequencer()
    inOrder = oneByOne()
  }

  const loadHome = (date = dayKey()) => dedupeDuringLaunch(`home:${date}`, async () => {
    const isNews = takeTurn()
    loads.value++
    try {
      const [data, chosen] = await ask(() => Promise.all([
        call('GET /home', { query: { date } }),
        call('GET /home/books'),
      ]))
      if (isNews()) {
        keepBooks(data.reading)
        toldHome.value = data
        choice.value = choices.refresh(choice.value, chosen)
        movesUnderWay().forEach(follow)
      }
      return data
    } finally {
      loads.value--
    }
  })

  /** Chooses up to two books for the home screen. */
  const setHomeBooks = (chosen: Id[]) => patchOptimistically(choices, choice, { chosen }, () =>
    inOrder(() => changing(call('PUT /home/books', { body: { chosen } }))))

  /** Takes in a day as the server tells it, with the book whose reading is in it. */
  function setToday(today: TodayStatus, read?: UserBook) {
    if (!toldHome.value) return
    const reading = toldHome.value.reading.filter(({ id }) => id !== read?.id)
    toldHome.value = withToday({ ...toldHome.value, ...(read && { reading: [read, ...reading] }) }, today)
  }

  /** A book that the reader begins stands first. */
  function follow({ book }: MovedBook) {
    if (!toldHome.value || book.status !== 'reading') return
    const { reading } = toldHome.value
    if (!reading.some(({ id }) => id === book.id)) toldHome.value = { ...toldHome.value, reading: [book, ...reading] }
  }
  bookMoved.on(follow)

  return { home, homeBooks, homeLoading, reading, loadHome, setHomeBooks, setToday, emptyHome }
}

function withoutLinesOf(friend: Id, home: HomeData): HomeData {
  const friends = home.badges.friends.filter(({ user }) => user.id !== friend)
  return { ...home, badges: { ...home.badges, friends } }
}
