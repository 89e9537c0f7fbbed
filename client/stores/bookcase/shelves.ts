import { computed, ref, shallowRef } from 'vue'
import { tabOf } from '@contract/keys'
import type { CustomShelf, Id, ShelfLayout, UserBook } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { staleGuard } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { bookStatusChanged, bookRemoved, booksChanged, booksImported, type BookStatusChange } from '../events'
import { useLibraryStore } from '../library'
import { withIdempotencyKey } from '../withIdempotencyKey'
import { booksOnShelf, isBuiltInShelf, slotsOfLayout, slotsOfBooks, type ShelfSlots } from './shelfSlots'

/** Which books stand on which shelf, and where. The books themselves are the library's. */
export function useShelves() {
  const library = useLibraryStore()
  /** By tab key or own shelf's id. */
  const places = shallowRef<Record<string, ShelfSlots>>({})
  /** As the server told them last. */
  const told = shallowRef<Record<string, number>>({})
  const ownShelves = ref<CustomShelf[]>([])
  const customLoaded = ref(false)
  /** The tab on show. */
  const tab = ref('read')

  /** The books of each tab that has been loaded, as the library knows them now. */
  const tabs = computed<Readonly<Record<string, UserBook[]>>>(former => {
    const { books } = library
    return Object.fromEntries(Object.entries(places.value)
      .map(([key, onTab]) => [key, booksOnShelf(key, onTab, books, former?.[key])]))
  })

  /** Whoever can look at a shelf can count its books. */
  const counts = computed<Readonly<Record<string, number>>>(() => ({
    ...told.value,
    ...Object.fromEntries(Object.entries(tabs.value).map(([key, { length }]) => [key, length])),
  }))
  const custom = computed(() => ownShelves.value
    .map(shelf => ({ ...shelf, count: tabs.value[shelf.id]?.length ?? shelf.count })))

  let arrangements = new OptimisticSequencer<Record<string, ShelfSlots>>()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)
  booksImported.on(() => { places.value = {} })

  function emptyShelves() {
    places.value = {}
    told.value = {}
    ownShelves.value = []
    customLoaded.value = false
    tab.value = 'read'
    arrangements = new OptimisticSequencer()
  }

  async function loadTab(key: string): Promise<UserBook[]> {
    const books = await askForTab(key)
    // The answer counts every shelf: one that holds another number of books has changed on another device.
    for (const [other, { length }] of Object.entries(tabs.value)) {
      if (length !== (told.value[other] ?? length)) askForTab(other).catch(ignoreApiError)
    }
    return books
  }

  const askForTab = (key: string) => dedupeDuringLaunch(`shelf:${key}`, async () => {
    const answer = await loadFresh(() => call('GET /shelf/books', { query: { tab: key } }))
      .catch(error => {
        // Deleted on another device.
        if (isNotFound(error)) dropShelf(key)
        throw error
      })
    const arrangement = arrangementOf(key)
    const arranged = arrangements.isPending(key) && arrangement.value
    library.mergeBooks(answer.items)
    places.value = { ...places.value, [key]: slotsOfBooks(answer.items) }
    const moves = library.pendingStatusChanges()
    told.value = withMoves(answer.counts, moves)
    moves.forEach(follow)
    // A book that has just been given another place stays there.
    if (arranged) arrangement.value = arranged
    return tabs.value[key] ?? []
  })

  /** A book with another status stands first on another shelf, unless it has been there before. */
  function follow({ book }: BookStatusChange) {
    const key = tabOf(book.status)
    const known = places.value[key]
    if (known && !known.has(book.id)) places.value = { ...places.value, [key]: new Map([[book.id, null], ...known]) }
  }
  bookStatusChanged.on(follow)

  /** Takes a book that has left the library off every shelf. */
  function forget(userBookId: Id) {
    places.value = Object.fromEntries(Object.entries(places.value)
      .map(([key, known]) => [key, new Map([...known].filter(([id]) => id !== userBookId))]))
  }
  bookRemoved.on(({ userBookId }) => {
    const ownOnes = Object.entries(places.value).filter(([key, known]) => !isBuiltInShelf(key) && known.has(userBookId))
    forget(userBookId)
    // Another reading of the work may have taken its place.
    for (const [key] of ownOnes) askForTab(key).catch(ignoreApiError)
  })

  const loadCustom = () => dedupeDuringLaunch('shelf:custom', async () => {
    ownShelves.value = await loadFresh(() => call('GET /shelves'))
    customLoaded.value = true
    const isThere = (key: string) => isBuiltInShelf(key) || custom.value.some(({ id }) => id === key)
    for (const key of [tab.value, ...Object.keys(places.value)]) if (!isThere(key)) dropShelf(key)
    return custom.value
  })

  const addShelf = withIdempotencyKey((id, name: string, userBookIds: Id[]) =>
    call('POST /shelves', { body: { id, name, userBookIds } }))

  async function createCustom(name: string, userBookIds: Id[]): Promise<CustomShelf> {
    const shelf = await addShelf(name, userBookIds).finally(invalidate)
    // A list that was loaded meanwhile may have it already.
    ownShelves.value = [...ownShelves.value.filter(({ id }) => id !== shelf.id), shelf]
    return shelf
  }

  /** Replaces what stands on an own shelf. */
  async function replaceCustomBooks(id: Id, userBookIds: Id[]) {
    await call('PUT /shelves/:id/books', { params: { id }, body: { userBookIds } }).finally(invalidate).catch(async error => {
      // The shelf, or one of the books: the list tells.
      if (isNotFound(error)) await loadCustom().catch(ignoreApiError)
      throw error
    })
    await Promise.all([loadTab(id), loadCustom()])
  }

  async function deleteCustom(id: Id) {
    await call('DELETE /shelves/:id', { params: { id } }).finally(invalidate).catch(error => {
      // Deleted on another device: that is what the reader wants.
      if (!isNotFound(error)) throw error
    })
    dropShelf(id)
  }

  function dropShelf(key: string) {
    ownShelves.value = ownShelves.value.filter(({ id }) => id !== key)
    places.value = Object.fromEntries(Object.entries(places.value).filter(([known]) => known !== key))
    if (tab.value === key) tab.value = 'read'
  }

  /** The places of a tab as one value that changes as a whole. */
  const arrangementOf = (key: string) => ({
    get value() {
      return { [key]: places.value[key] ?? new Map<Id, null>() }
    },
    set value({ [key]: arranged }: Record<string, ShelfSlots>) {
      const ids = [...places.value[key]?.keys() ?? []]
      places.value = { ...places.value, [key]: new Map(ids.map(id => [id, arranged?.get(id) ?? null])) }
    },
  })

  /** Shows a layout that the reader made by hand, while it is being sent. */
  const arrange = (key: string, layout: ShelfLayout, send: () => Promise<ShelfLayout>) =>
    patchOptimistically(arrangements, arrangementOf(key), { [key]: slotsOfLayout(layout) }, async () =>
      ({ [key]: slotsOfLayout(await send()) }))

  return {
    tabs, counts, custom, customLoaded, tab, emptyShelves, outdateShelves: invalidate, arrange,
    loadTab, forget, loadCustom, createCustom, replaceCustomBooks, deleteCustom,
  }
}

/** The server counts a book where it knows it to be. */
function withMoves(counts: Record<string, number>, moves: readonly BookStatusChange[]): Record<string, number> {
  const moved = { ...counts }
  const add = (key: string, change: 1 | -1) => { moved[key] = (moved[key] ?? 0) + change }
  for (const { book, from } of moves) {
    if (from) add(tabOf(from), -1)
    add(tabOf(book.status), 1)
  }
  return moved
}
