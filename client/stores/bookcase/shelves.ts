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
  const slots = shallowRef<Record<string, ShelfSlots>>({})
  /** As the server told them last. */
  const serverCounts = shallowRef<Record<string, number>>({})
  const customShelves = ref<CustomShelf[]>([])
  const customLoaded = ref(false)
  /** The tab on show. */
  const tab = ref('read')

  /** The books of each tab that has been loaded, as the library knows them now. */
  const tabs = computed<Readonly<Record<string, UserBook[]>>>(previousTabs => {
    const { books } = library
    return Object.fromEntries(Object.entries(slots.value)
      .map(([key, tabSlots]) => [key, booksOnShelf(key, tabSlots, books, previousTabs?.[key])]))
  })

  /** Whoever can look at a shelf can count its books. */
  const counts = computed<Readonly<Record<string, number>>>(() => ({
    ...serverCounts.value,
    ...Object.fromEntries(Object.entries(tabs.value).map(([key, { length }]) => [key, length])),
  }))
  const custom = computed(() => customShelves.value
    .map(shelf => ({ ...shelf, count: tabs.value[shelf.id]?.length ?? shelf.count })))

  let arrangements = new OptimisticSequencer<Record<string, ShelfSlots>>()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)
  booksImported.on(() => { slots.value = {} })

  function emptyShelves() {
    slots.value = {}
    serverCounts.value = {}
    customShelves.value = []
    customLoaded.value = false
    tab.value = 'read'
    arrangements = new OptimisticSequencer()
  }

  async function loadTab(key: string): Promise<UserBook[]> {
    const books = await fetchTab(key)
    // The answer counts every shelf: one that holds another number of books has changed on another device.
    for (const [other, { length }] of Object.entries(tabs.value)) {
      if (length !== (serverCounts.value[other] ?? length)) fetchTab(other).catch(ignoreApiError)
    }
    return books
  }

  const fetchTab = (key: string) => dedupeDuringLaunch(`shelf:${key}`, async () => {
    const { items, counts: newCounts } = await loadFresh(() => call('GET /shelf/books', { query: { tab: key } }))
      .catch(error => {
        // Deleted on another device.
        if (isNotFound(error)) dropShelf(key)
        throw error
      })
    const slotsOfTab = tabSlotsOf(key)
    const pendingArrangement = arrangements.isPending(key) && slotsOfTab.value
    library.mergeBooks(items)
    slots.value = { ...slots.value, [key]: slotsOfBooks(items) }
    const statusChanges = library.pendingStatusChanges()
    serverCounts.value = applyStatusChanges(newCounts, statusChanges)
    statusChanges.forEach(addToShelfOfStatus)
    // A book that has just been given another place stays there.
    if (pendingArrangement) slotsOfTab.value = pendingArrangement
    return tabs.value[key] ?? []
  })

  /** A book with another status stands first on another shelf, unless it has been there before. */
  function addToShelfOfStatus({ book }: BookStatusChange) {
    const key = tabOf(book.status)
    const shelfSlots = slots.value[key]
    if (!shelfSlots || shelfSlots.has(book.id)) return
    slots.value = { ...slots.value, [key]: new Map([[book.id, null], ...shelfSlots]) }
  }
  bookStatusChanged.on(addToShelfOfStatus)

  /** Takes a book that has left the library off every shelf. */
  function forget(userBookId: Id) {
    slots.value = Object.fromEntries(Object.entries(slots.value)
      .map(([key, shelfSlots]) => [key, new Map([...shelfSlots].filter(([id]) => id !== userBookId))]))
  }
  bookRemoved.on(({ userBookId }) => {
    const customSlots = Object.entries(slots.value)
      .filter(([key, shelfSlots]) => !isBuiltInShelf(key) && shelfSlots.has(userBookId))
    forget(userBookId)
    // Another reading of the work may have taken its place.
    for (const [key] of customSlots) fetchTab(key).catch(ignoreApiError)
  })

  const loadCustom = () => dedupeDuringLaunch('shelf:custom', async () => {
    customShelves.value = await loadFresh(() => call('GET /shelves'))
    customLoaded.value = true
    const exists = (key: string) => isBuiltInShelf(key) || custom.value.some(({ id }) => id === key)
    for (const key of [tab.value, ...Object.keys(slots.value)]) if (!exists(key)) dropShelf(key)
    return custom.value
  })

  const addShelf = withIdempotencyKey((id, name: string, userBookIds: Id[]) =>
    call('POST /shelves', { body: { id, name, userBookIds } }))

  async function createCustom(name: string, userBookIds: Id[]): Promise<CustomShelf> {
    const shelf = await addShelf(name, userBookIds).finally(invalidate)
    // A list that was loaded meanwhile may have it already.
    customShelves.value = [...customShelves.value.filter(({ id }) => id !== shelf.id), shelf]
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
    customShelves.value = customShelves.value.filter(({ id }) => id !== key)
    slots.value = Object.fromEntries(Object.entries(slots.value).filter(([otherKey]) => otherKey !== key))
    if (tab.value === key) tab.value = 'read'
  }

  /** The places of a tab as one value that changes as a whole. */
  const tabSlotsOf = (key: string) => ({
    get value() {
      return { [key]: slots.value[key] ?? new Map<Id, null>() }
    },
    set value({ [key]: arranged }: Record<string, ShelfSlots>) {
      const ids = [...slots.value[key]?.keys() ?? []]
      slots.value = { ...slots.value, [key]: new Map(ids.map(id => [id, arranged?.get(id) ?? null])) }
    },
  })

  /** Shows a layout that the reader made by hand, while it is being sent. */
  const arrange = (key: string, layout: ShelfLayout, send: () => Promise<ShelfLayout>) =>
    patchOptimistically(arrangements, tabSlotsOf(key), { [key]: slotsOfLayout(layout) }, async () =>
      ({ [key]: slotsOfLayout(await send()) }))

  return {
    tabs, counts, custom, customLoaded, tab, emptyShelves, invalidateShelves: invalidate, arrange,
    loadTab, forget, loadCustom, createCustom, replaceCustomBooks, deleteCustom,
  }
}

/** The server counts a book where it knows it to be. */
function applyStatusChanges(
  counts: Record<string, number>, changes: readonly BookStatusChange[],
): Record<string, number> {
  const updatedCounts = { ...counts }
  const add = (key: string, difference: 1 | -1) => { updatedCounts[key] = (updatedCounts[key] ?? 0) + difference }
  for (const { book, from } of changes) {
    if (from) add(tabOf(from), -1)
    add(tabOf(book.status), 1)
  }
  return updatedCounts
}
