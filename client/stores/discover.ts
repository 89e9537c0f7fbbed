import { defineStore } from 'pinia'
import { reactive, ref } from 'vue'
import type { DiscoverMood, DismissKind, Season } from '@contract/keys'
import type { BestsellerLists, Book, DiscoverPage, DiscoverWhy, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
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

/** Empty for all moods. */
export type MoodChoice = DiscoverMood | ''

/** Recommended books, and what the reader has said about them. */
export const useDiscoverStore = defineStore('discover', () => {
  const library = useLibraryStore()
  const ui = useUiStore()

  let currentSeason: Season
  const lang = () => translator.locale.value
  // Reactive, since their bestsellers follow the library.
  const pages = serverRecords(async (mood: MoodChoice) =>
    reactive(await call('GET /discover', { query: { season: currentSeason, lang: lang(), mood: mood || null } })))
  const bestsellers = serverRecord(async () =>
    reactive(await call('GET /discover/bestsellers', { query: { lang: lang() } })))

  /** Works on the want-to-read pile with their user book; an empty text while the book is on its way there. */
  const added = ref<Record<Id, Id>>({})
  const hidden = ref<Record<Id, true>>({})
  const rated = ref<Record<Id, number | undefined>>({})
  /** Works on another shelf than the want-to-read pile: bestsellers, and tips that came there while on show. */
  const onOtherShelf = ref<Record<Id, boolean>>({})
  const why = ref<Record<Id, DiscoverWhy>>({})

  /** Works on their way to the pile or off it. */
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
    const page = await pages.load(mood, true)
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
  /** Whether a work may still be suggested: not when the reader knows it, or has waved it away. */
  const canSuggest = (workId: Id) => !hidden.value[workId] && !rated.value[workId] && !isOnOtherShelf(workId)

  function markOnList(lists: BestsellerLists | null) {
    for (const { book, myStatus, myUserBookId } of lists?.lists.flatMap(({ books }) => books) ?? []) {
      setWorkStatus({ workId: book.id, status: myStatus, userBookId: myUserBookId })
    }
  }

  function setWorkStatus({ workId, status, userBookId }: WorkStatusChange) {
    onOtherShelf.value[workId] = !!status && status !== 'tbr'
    // What the reader is putting on the pile or taking off right now, the server doesn't know yet.
    if (pendingWorkIds.has(workId)) return
    if (status === 'tbr' && userBookId) added.value[workId] = userBookId
    else delete added.value[workId]
  }

  bookRemoved.on(({ workId }) => { if (workId) delete added.value[workId] })
  workStatusChanged.on(updateWorkStatus)

  /** Keeps tips in step with the library, wherever the work was put on another shelf. */
  function updateWorkStatus(change: WorkStatusChange) {
    setWorkStatus(change)
    const { workId, status, userBookId } = change
    for (const lists of [bestsellers.value.value, ...Object.values(pages.values.value).map(page => page.bestsellers)]) {
      for (const tip of lists?.lists.flatMap(({ books }) => books) ?? []) {
        if (tip.book.id === workId) Object.assign(tip, { myStatus: status, myUserBookId: userBookId })
      }
    }
  }

  /** Puts a work on the want-to-read pile, or takes it off. */
  async function toggleWant({ id: workId }: Pick<Book, 'id'>) {
    if (pendingWorkIds.has(workId)) return
    pendingWorkIds.add(workId)
    const userBookId = added.value[workId]
    try {
      await (userBookId ? removeFromTbr(workId, userBookId) : addToTbr(workId))
    } catch (error) {
      // Removed on another device: that is what the reader wants.
      if (userBookId && isNotFound(error)) return
      if (userBookId) added.value[workId] = userBookId
      else delete added.value[workId]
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

  /** A book that has been begun since it was marked has a history: it stays, and its real place is shown. */
  async function removeFromTbr(workId: Id, userBookId: Id) {
    delete added.value[workId]
    const { status } = await library.get(userBookId, true)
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
    load, fetch, loadBestsellers, loadWhy, isAdded, isOnOtherShelf, canSuggest, markOnList, toggleWant, dismiss, rate,
  }
})
