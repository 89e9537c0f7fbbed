import { defineStore } from 'pinia'
import { reactive, ref } from 'vue'
import type { DiscoverMood, DismissKind, Season } from '@contract/keys'
import type { BestsellerLists, Book, DiscoverPage, DiscoverWhy, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { translator } from '@/i18n'
import {
  bookRemoved, booksChanged, bookTextsChanged, personBlocked, readerChanged, workStatusChanged, type WorkStatusChange,
} from './events'
import { useLibraryStore } from './library'
import { serverRecord, serverRecords } from './serverRecord'
import { useUiStore } from './ui'
import { retryOnce } from './withIdempotencyKey'

/** An empty string stands for all moods. */
export type MoodChoice = DiscoverMood | ''

/** Recommended books, and the reader's reactions to them. */
export const useDiscoverStore = defineStore('discover', () => {
  const library = useLibraryStore()
  const ui = useUiStore()

  let currentSeason: Season
  const lang = () => translator.locale.value
  // Reactive, because the status of their bestsellers is updated in place.
  const pages = serverRecords(async (mood: MoodChoice) =>
    reactive(await call('GET /discover', { query: { season: currentSeason, lang: lang(), mood: mood || null } })))
  const bestsellers = serverRecord(async () =>
    reactive(await call('GET /discover/bestsellers', { query: { lang: lang() } })))

  /** The user book id of each work on the TBR shelf. Empty while the book is being added. */
  const added = ref<Record<Id, Id>>({})
  const hidden = ref<Record<Id, true>>({})
  const rated = ref<Record<Id, number | undefined>>({})
  /** Works on any other shelf, if they are bestsellers or their status has changed while the app was open. */
  const onOtherShelf = ref<Record<Id, boolean>>({})
  const why = ref<Record<Id, DiscoverWhy>>({})

  /** Works that are being added to the TBR shelf or removed from it. */
  const pendingWorkIds = new Set<Id>()
  let ratings = new OptimisticSequencer<typeof rated.value>()

  booksChanged.on(pages.invalidate)
  booksChanged.on(bestsellers.invalidate)
  personBlocked.on(() => {
    pages.clear()
    why.value = {}
  })
  bookTextsChanged.on(() => {
    pages.clear()
    bestsellers.clear()
    why.value = {}
  })
  readerChanged.on(() => {
    for (const marks of [added, hidden, rated, onOtherShelf, why]) marks.value = {}
    pendingWorkIds.clear()
    ratings = new OptimisticSequencer()
  })

  async function load(mood: MoodChoice, season: Season, force = false): Promise<DiscoverPage> {
    const cachedPage = pages.values.value[mood]
    if (!cachedPage || force) return fetch(mood, season)
    fetch(mood, season).catch(ignoreApiError)
    return cachedPage
  }

  async function fetch(mood: MoodChoice, season: Season): Promise<DiscoverPage> {
    currentSeason = season
    const page = await pages.refetch(mood)
    markOnList(page.bestsellers)
    library.reapplyPendingStatuses()
    return page
  }

  async function loadBestsellers(): Promise<BestsellerLists> {
    const lists = await bestsellers.load()
    markOnList(lists)
    library.reapplyPendingStatuses()
    return lists
  }

  async function loadWhy(workId: Id): Promise<DiscoverWhy> {
    const reasons = await call('GET /discover/why/:workId', { params: { workId } })
    why.value[workId] = reasons
    return reasons
  }

  const isAdded = (workId: Id) => workId in added.value
  const isOnOtherShelf = (workId: Id) => !!onOtherShelf.value[workId]
  /** Whether a work may be suggested: the reader hasn't dismissed, rated or started it. */
  const canSuggest = (workId: Id) => !hidden.value[workId] && !rated.value[workId] && !isOnOtherShelf(workId)

  function markOnList(lists: BestsellerLists | null) {
    for (const { book, myStatus, myUserBookId } of booksOn(lists)) {
      setWorkStatus({ workId: book.id, status: myStatus, userBookId: myUserBookId })
    }
  }

  function setWorkStatus({ workId, status, userBookId }: WorkStatusChange) {
    onOtherShelf.value[workId] = !!status && status !== 'tbr'
    // The server's status is outdated while the reader is adding or removing the work.
    if (pendingWorkIds.has(workId)) return
    setTbrBook(workId, status === 'tbr' ? userBookId : null)
  }

  function setTbrBook(workId: Id, userBookId: Id | null | undefined) {
    if (userBookId) added.value[workId] = userBookId
    else delete added.value[workId]
  }

  bookRemoved.on(({ workId }) => { if (workId) delete added.value[workId] })
  workStatusChanged.on(updateWorkStatus)

  /** Updates the status of a work in all lists after a change in the library. */
  function updateWorkStatus(change: WorkStatusChange) {
    setWorkStatus(change)
    const { workId, status, userBookId } = change
    const listsOnPages = Object.values(pages.values.value).map(page => page.bestsellers)
    for (const bestseller of [bestsellers.value.value, ...listsOnPages].flatMap(booksOn)) {
      if (bestseller.book.id === workId) Object.assign(bestseller, { myStatus: status, myUserBookId: userBookId })
    }
  }

  /** Adds a work to the TBR shelf, or removes it. */
  async function toggleTbr({ id: workId }: Pick<Book, 'id'>) {
    if (pendingWorkIds.has(workId)) return
    pendingWorkIds.add(workId)
    const previousBookId = added.value[workId]
    try {
      await (previousBookId ? removeFromTbr(workId, previousBookId) : addToTbr(workId))
    } catch (error) {
      const wasRemovedElsewhere = previousBookId && isNotFound(error)
      if (wasRemovedElsewhere) return
      setTbrBook(workId, previousBookId)
      ui.apiError(error)
    } finally {
      pendingWorkIds.delete(workId)
    }
  }

  async function addToTbr(workId: Id) {
    added.value[workId] = ''
    const { id: userBookId } = await library.add(workId, 'tbr')
    if (!isAdded(workId)) return library.remove(userBookId, workId)
    added.value[workId] = userBookId
  }

  /** Removes a book only if it is still on the TBR shelf. Otherwise, it has a reading history that must be kept. */
  async function removeFromTbr(workId: Id, userBookId: Id) {
    delete added.value[workId]
    const { status } = await library.refetch(userBookId)
    if (status === 'tbr') await library.remove(userBookId, workId)
    else workStatusChanged.trigger({ workId, status, userBookId })
  }

  async function dismiss(workId: Id, kind: DismissKind) {
    hidden.value[workId] = true
    try {
      await retryOnce(() => call('POST /discover/dismiss', { body: { workId, kind } }))
      ui.toast(kind === 'less_like_this' ? 'discover.lessDone' : 'discover.hidden', 'info')
    } catch (error) {
      delete hidden.value[workId]
      ui.apiError(error)
    }
  }

  async function rate(workId: Id, rating: number) {
    const send = () => retryOnce(() => call('POST /discover/rate', { body: { workId, rating } }))
    await patchOptimistically(ratings, rated, { [workId]: rating }, send).catch(ui.apiError)
  }

  return {
    pages: pages.values, failed: pages.failed, bestsellers: bestsellers.value, bestsellersFailed: bestsellers.failed,
    added, hidden, rated, why,
    load, fetch, loadBestsellers, loadWhy, isAdded, isOnOtherShelf, canSuggest, markOnList, toggleWant: toggleTbr,
    dismiss, rate,
  }
})

const booksOn = (lists: BestsellerLists | null) => lists?.lists.flatMap(({ books }) => books) ?? []
