import { computed, ref, shallowRef } from 'vue'
import { tabOf } from '@contract/keys'
import type { CustomShelf, Id, ShelfLayout, UserBook } from '@contract/records'
import { isGone } from '@/core/api'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
import { freshAnswers } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { bookMoved, bookRemoved, booksChanged, booksImported, type MovedBook } from '../channel'
import { useLibraryStore } from '../library'
import { sendOnce } from '../sendOnce'
import { booksOn, isBuiltIn, placesIn, placesOf, type Places } from './places'

/** Which books stand on which shelf, and where. The books themselves are the library's. */
export function useShelves() {
  const library = useLibraryStore()
  /** By tab key or own shelf's id. */
  const places = shallowRef<Record<string, Places>>({})
  const counts = ref<Record<string, number>>({})
  const custom = ref<CustomShelf[]>([])
  const customKnown = ref(false)
  /** The tab on show. */
  const tab = ref('read')

  /** The books of each tab that has been loaded, as the library knows them now. */
  const tabs = computed<Readonly<Record<string, UserBook[]>>>(former => {
    const { books } = library
    return Object.fromEntries(Object.entries(places.value)
      .map(([key, onTab]) => [key, booksOn(key, onTab, books, former?.[key])]))
  })

  let arrangements = new OptimisticSequencer<Record<string, Places>>()
  const { ask, outdate } = freshAnswers()
  booksChanged.on(outdate)
  booksImported.on(() => { places.value = {} })

  function emptyShelves() {
    places.value = {}
    counts.value = {}
    custom.value = []
    customKnown.value = false
    tab.value = 'read'
    arrangements = new OptimisticSequencer()
  }

  const loadTab = (key: string) => dedupeDuringLaunch(`shelf:${key}`, async () => {
    const answer = await ask(() => call('GET /shelf/books', { query: { tab: key } }))
      .catch(error => {
        // Deleted on another device.
        if (isGone(error)) dropShelf(key)
        throw error
      })
    const arrangement = arrangementOf(key)
    const arranged = arrangements.isPending(key) && arrangement.value
    library.keepBooks(answer.items)
    places.value = { ...places.value, [key]: placesOf(answer.items) }
    counts.value = answer.counts
    library.movesUnderWay().forEach(follow)
    // A book that has just been given another place stays there.
    if (arranged) arrangement.value = arranged
    return tabs.value[key] ?? []
  })

  /** A book with another status counts on another shelf, and stands there first unless it has been there before. */
  function follow({ book, from }: MovedBook) {
    const key = tabOf(book.status)
    if (from && tabOf(from) === key) return
    if (from) count(tabOf(from), -1)
    count(key, 1)
    const known = places.value[key]
    if (known && !known.has(book.id)) places.value = { ...places.value, [key]: new Map([[book.id, null], ...known]) }
  }
  bookMoved.on(follow)

  function count(key: string, change: 1 | -1) {
    const known = counts.value[key]
    if (known !== undefined) counts.value[key] = Math.max(0, known + change)
    const shelf = custom.value.find(({ id }) => id === key)
    if (shelf) shelf.count = Math.max(0, shelf.count + change)
  }

  /** Takes a book that has left the library off every shelf. */
  function forget(userBookId: Id) {
    const holders = Object.keys(tabs.value).filter(key => tabs.value[key]?.some(({ id }) => id === userBookId))
    const book = library.books.get(userBookId)
    for (const key of new Set([...holders, ...book ? [tabOf(book.status)] : []])) count(key, -1)
    places.value = Object.fromEntries(Object.entries(places.value)
      .map(([key, known]) => [key, new Map([...known].filter(([id]) => id !== userBookId))]))
  }
  bookRemoved.on(({ userBookId }) => forget(userBookId))

  const loadCustom = () => dedupeDuringLaunch('shelf:custom', async () => {
    custom.value = await ask(() => call('GET /shelves'))
    customKnown.value = true
    const isThere = (key: string) => isBuiltIn(key) || custom.value.some(({ id }) => id === key)
    for (const key of [tab.value, ...Object.keys(places.value)]) if (!isThere(key)) dropShelf(key)
    return custom.value
  })

  const addShelf = sendOnce((id, name: string, userBookIds: Id[]) =>
    call('POST /shelves', { body: { id, name, userBookIds } }))

  async function createCustom(name: string, userBookIds: Id[]): Promise<CustomShelf> {
    const shelf = await addShelf(name, userBookIds).finally(outdate)
    // A list that was loaded meanwhile may have it already.
    custom.value = [...custom.value.filter(({ id }) => id !== shelf.id), shelf]
    return shelf
  }

  /** Replaces what stands on an own shelf. */
  async function fillCustom(id: Id, userBookIds: Id[]) {
    await call('PUT /shelves/:id/books', { params: { id }, body: { userBookIds } }).finally(outdate).catch(async error => {
      // The shelf, or one of the books: the list tells.
      if (isGone(error)) await loadCustom().catch(ignoreRefusal)
      throw error
    })
    await Promise.all([loadTab(id), loadCustom()])
  }

  async function deleteCustom(id: Id) {
    await call('DELETE /shelves/:id', { params: { id } }).finally(outdate).catch(error => {
      // Deleted on another device: that is what the reader wants.
      if (!isGone(error)) throw error
    })
    dropShelf(id)
  }

  function dropShelf(key: string) {
    custom.value = custom.value.filter(({ id }) => id !== key)
    places.value = Object.fromEntries(Object.entries(places.value).filter(([known]) => known !== key))
    if (tab.value === key) tab.value = 'read'
  }

  /** The places of a tab as one value that changes as a whole. */
  const arrangementOf = (key: string) => ({
    get value() {
      return { [key]: places.value[key] ?? new Map<Id, null>() }
    },
    set value({ [key]: arranged }: Record<string, Places>) {
      const ids = [...places.value[key]?.keys() ?? []]
      places.value = { ...places.value, [key]: new Map(ids.map(id => [id, arranged?.get(id) ?? null])) }
    },
  })

  /** Shows a layout that the reader made by hand, while it is being sent. */
  const arrange = (key: string, layout: ShelfLayout, send: () => Promise<ShelfLayout>) =>
    patchOptimistically(arrangements, arrangementOf(key), { [key]: placesIn(layout) }, async () =>
      ({ [key]: placesIn(await send()) }))

  return {
    tabs, counts, custom, customKnown, tab, emptyShelves, outdateShelves: outdate, arrange,
    loadTab, forget, loadCustom, createCustom, fillCustom, deleteCustom,
  }
}
