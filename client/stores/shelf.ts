import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { isSkinId, type SkinId } from '@contract/bookcases'
import type { CustomShelf, Id, ShelfLayout, ShelfSettings, ShelfTabBooks, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { apiRequest } from '@/core/api'
import { freshAnswers } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { shelfPeriods, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { readText, writeText } from '@/utils/browser/storage'
import { bookRemoved, booksChanged, booksImported, readerChanged, readingStarted } from './channel'

export const defaultShelfSettings: Readonly<ShelfSettings> = {
  sort: 'date', caseOrder: 'newest', display: 'spines', showStats: true, showDecor: true, skin: 'basis',
}

const periodKey = 'ruvo.shelfPeriod'

export function readShelfPeriod(): ShelfPeriod {
  const stored = readText(periodKey)
  return shelfPeriods.find(period => period === stored) ?? 'quarter'
}

/** Where the books of a tab stand; absent for a book without a place. */
type Places = Map<Id, number | null>

const placesIn = (layout: ShelfLayout): Places =>
  new Map(layout.flatMap((id, place) => id === null ? [] : [[id, place]]))

/** What stands in the bookcase, and how it is arranged. */
export const useShelfStore = defineStore('shelf', () => {
  const settings = ref<ShelfSettings | null>(null)
  /** Stands in for them until the server has told them, changes by the reader included. */
  const assumed = ref<ShelfSettings>(defaultShelfSettings)
  /** The books of each tab as last loaded, by tab key or own shelf's id. */
  const tabs = ref<Record<string, UserBook[]>>({})
  const counts = ref<Record<string, number>>({})
  const custom = ref<CustomShelf[]>([])
  /** The tab on show. */
  const tab = ref('read')
  const period = ref<ShelfPeriod>('quarter')
  const periodLoaded = ref(false)

  const current = computed<ShelfSettings>({
    get: () => settings.value ?? assumed.value,
    set: next => { (settings.value ? settings : assumed).value = next },
  })
  const skin = computed<SkinId>(() => isSkinId(current.value.skin) ? current.value.skin : 'basis')

  // The server arranges a tab from what it holds, so it must hear of the changes in their order.
  let inOrder = oneByOne()
  let settingChanges = new OptimisticSequencer<ShelfSettings>()
  let moves = new OptimisticSequencer<Record<string, Places>>()
  const settingLoads = freshAnswers()
  const bookLoads = freshAnswers()
  booksChanged.on(bookLoads.outdate)
  booksImported.on(() => { tabs.value = {} })

  readerChanged.on(() => {
    settings.value = null
    assumed.value = defaultShelfSettings
    tabs.value = {}
    counts.value = {}
    custom.value = []
    tab.value = 'read'
    period.value = 'quarter'
    periodLoaded.value = false
    inOrder = oneByOne()
    settingChanges = new OptimisticSequencer()
    moves = new OptimisticSequencer()
  })

  function initPeriod() {
    if (periodLoaded.value) return
    period.value = readShelfPeriod()
    periodLoaded.value = true
  }

  function setPeriod(chosen: ShelfPeriod) {
    period.value = chosen
    periodLoaded.value = true
    writeText(periodKey, chosen)
  }

  const loadSettings = () => dedupeDuringLaunch('shelf:settings', async () => {
    const answer = await settingLoads.ask(() => apiRequest<ShelfSettings>('/shelf/settings'))
    return settings.value = settingChanges.refresh(current.value, answer)
  })

  async function patchSettings(patch: Partial<ShelfSettings>) {
    await patchOptimistically(settingChanges, current, patch, () =>
      inOrder(() => apiRequest<ShelfSettings>('/shelf/settings', { method: 'PATCH', body: patch }))
        .finally(settingLoads.outdate))
    // The answer has told all of them.
    settings.value ??= assumed.value
  }

  const loadTab = (key: string) => dedupeDuringLaunch(`shelf:${key}`, async () => {
    const { items, counts: booksIn } = await bookLoads.ask(() =>
      apiRequest<ShelfTabBooks>(`/shelf/books?tab=${encodeURIComponent(key)}`))
    const arrangement = arrangementOf(key)
    const moved = moves.isPending(key) && arrangement.value
    tabs.value[key] = items
    counts.value = booksIn
    // A book that has just been moved stays in its new place.
    if (moved) arrangement.value = moved
    return items
  })

  function dropFromTab(key: string, userBookId: Id): boolean {
    const books = tabs.value[key] ?? []
    const index = books.findIndex(({ id }) => id === userBookId)
    if (index >= 0) books.splice(index, 1)
    return index >= 0
  }

  /** Takes a book that has left the library off every shelf. */
  function forget(userBookId: Id) {
    for (const key of Object.keys(tabs.value)) {
      if (!dropFromTab(key, userBookId)) continue
      if (counts.value[key]) counts.value[key]--
      const shelf = custom.value.find(({ id }) => id === key)
      if (shelf?.count) shelf.count--
    }
  }
  bookRemoved.on(({ userBookId }) => forget(userBookId))

  readingStarted.on(({ userBookId }) => {
    dropFromTab('tbr', userBookId)
    dropFromTab('dnf', userBookId)
    delete tabs.value.reading
    loadTab('reading').catch(() => {})
  })

  const loadCustom = () => dedupeDuringLaunch('shelf:custom', async () => {
    custom.value = await bookLoads.ask(() => apiRequest<CustomShelf[]>('/shelves'))
    return custom.value
  })

  async function createCustom(name: string, userBookIds: Id[]): Promise<CustomShelf> {
    const shelf = await apiRequest<CustomShelf>('/shelves', { method: 'POST', body: { name, userBookIds } })
      .finally(bookLoads.outdate)
    // A list that was loaded meanwhile may have it already.
    custom.value = [...custom.value.filter(({ id }) => id !== shelf.id), shelf]
    return shelf
  }

  /** Replaces what stands on an own shelf. */
  async function fillCustom(id: Id, userBookIds: Id[]) {
    await apiRequest(`/shelves/${id}/books`, { method: 'PUT', body: { userBookIds } }).finally(bookLoads.outdate)
    await Promise.all([loadTab(id), loadCustom()])
  }

  async function deleteCustom(id: Id) {
    await apiRequest(`/shelves/${id}`, { method: 'DELETE' }).finally(bookLoads.outdate)
    custom.value = custom.value.filter(shelf => shelf.id !== id)
    delete tabs.value[id]
    if (tab.value === id) tab.value = 'read'
  }

  /** The places of a tab as one value that changes as a whole; its books are changed where they are. */
  const arrangementOf = (key: string) => ({
    get value() {
      return { [key]: new Map((tabs.value[key] ?? []).map(({ id, position }) => [id, position])) }
    },
    set value({ [key]: places }: Record<string, Places>) {
      for (const book of tabs.value[key] ?? []) book.position = places?.get(book.id) ?? null
    },
  })

  /**
   * Stores a move by hand: the book, its target and the whole layout after the move. `before` is the layout that the
   * reader saw, needed when the stored places don't say so already.
   */
  function place(
    key: string, userBookId: Id, target: number, layout: FlatLayout<UserBook>, before?: FlatLayout<UserBook>,
  ) {
    const idsOf = (books: FlatLayout<UserBook>): ShelfLayout => books.map(book => book?.id ?? null)
    const body = { tab: key, userBookId, slot: target, ...(before && { layout: idsOf(before) }) }

    const move = () => patchOptimistically(moves, arrangementOf(key), { [key]: placesIn(idsOf(layout)) }, async () => {
      const answer = await inOrder(() => apiRequest<{ layout: ShelfLayout }>('/shelf/place', { method: 'PUT', body }))
        .finally(() => {
          settingLoads.outdate()
          bookLoads.outdate()
        })
      return { [key]: placesIn(answer.layout) }
    })
    // The move itself makes the order manual on the server.
    return patchOptimistically(settingChanges, current, { sort: 'manual' }, move)
  }

  return {
    settings, tabs, counts, custom, tab, period, periodLoaded, current, skin,
    initPeriod, setPeriod, loadSettings, patchSettings, loadTab, forget, place,
    loadCustom, createCustom, fillCustom, deleteCustom,
  }
})
