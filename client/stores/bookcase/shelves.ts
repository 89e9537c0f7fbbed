import { computed, ref, shallowRef } from 'vue'
import { tabOf } from '@contract/keys'
import type { CustomShelf, Id, ShelfLayout, ShelfTabBooks, UserBook } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { staleGuard } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { ignoreApiError } from '@/core/logErrors'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { bookStatusChanged, bookRemoved, booksChanged, booksImported, type BookStatusChange } from '../events'
import { useLibraryStore } from '../library'
import { withIdempotencyKey } from '../withIdempotencyKey'
import { booksOnShelf, isBuiltInShelf, slotsOfLayout, slotsOfBooks, type ShelfSlots } from './shelfSlots'

/** The slots of books on each shelf. The books themselves are in the library store. */
export function useShelves() {
  const library = useLibraryStore()
  /** Keyed by tab, or by the id of a custom shelf. */
  const slots = shallowRef<Record<string, ShelfSlots>>({})
  /** The number of books per shelf in the latest response. */
  const serverCounts = shallowRef<Record<string, number>>({})
  const customShelves = ref<CustomShelf[]>([])
  const customLoaded = ref(false)
  /** The selected tab. */
  const tab = ref('read')

  /** The books of each loaded tab, with their latest data from the library store. */
  const tabs = computed<Readonly<Record<string, UserBook[]>>>(previousTabs => {
    const { books } = library
    return Object.fromEntries(Object.entries(slots.value)
      .map(([key, tabSlots]) => [key, booksOnShelf(key, tabSlots, books, previousTabs?.[key])]))
  })

  /** Counts come from the books themselves on loaded shelves, and from the server on others. */
  const counts = computed<Readonly<Record<string, number>>>(() => ({
    ...serverCounts.value,
    ...Object.fromEntries(Object.entries(tabs.value).map(([key, { length }]) => [key, length])),
  }))
  const custom = computed(() => customShelves.value
    .map(shelf => ({ ...shelf, count: tabs.value[shelf.id]?.length ?? shelf.count })))

  let arrangements = new OptimisticSequencer<Record<string, ShelfSlots>>()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)
  booksImported.on(() => {
    for (const key of Object.keys(slots.value)) fetchTab(key).catch(ignoreApiError)
    loadCustom().catch(ignoreApiError) // The import may have created shelves.
  })

  function clearShelves() {
    slots.value = {}
    serverCounts.value = {}
    customShelves.value = []
    customLoaded.value = false
    tab.value = 'read'
    arrangements = new OptimisticSequencer()
  }

  async function loadTab(key: string): Promise<UserBook[]> {
    const books = await fetchTab(key)
    // The response has the counts of all shelves. Reload those whose count differs, since another device changed them.
    for (const [other, { length }] of Object.entries(tabs.value)) {
      const serverCount = serverCounts.value[other] ?? length
      if (length !== serverCount) fetchTab(other).catch(ignoreApiError)
    }
    return books
  }

  const fetchTab = (key: string) => dedupeDuringLaunch(`shelf:${key}`, async () => {
    const response = await loadFresh(() => call('GET /shelf/books', { query: { tab: key } }))
      .catch(error => {
        // The shelf was deleted on another device.
        if (isNotFound(error)) dropShelf(key)
        throw error
      })
    applyTabResponse(key, response)
    return tabs.value[key] ?? []
  })

  function applyTabResponse(key: string, { items, counts: newCounts }: ShelfTabBooks) {
    const isBeingArranged = arrangements.isPending(key)
    const newArrangement = slots.value[key]
    library.mergeBooks(items)
    slots.value = { ...slots.value, [key]: slotsOfBooks(items) }
    const statusChanges = library.pendingStatusChanges()
    serverCounts.value = applyStatusChanges(newCounts, statusChanges)
    statusChanges.forEach(addToShelfOfStatus)
    if (isBeingArranged) moveBooks(key, newArrangement)
  }

  /** Adds a book to the front of the shelf for its new status, unless it is already there. */
  function addToShelfOfStatus({ book }: BookStatusChange) {
    const key = tabOf(book.status)
    const shelfSlots = slots.value[key]
    if (!shelfSlots || shelfSlots.has(book.id)) return
    slots.value = { ...slots.value, [key]: new Map([[book.id, null], ...shelfSlots]) }
  }
  bookStatusChanged.on(addToShelfOfStatus)

  /** Removes a deleted book from all shelves. */
  function forget(userBookId: Id) {
    slots.value = Object.fromEntries(Object.entries(slots.value)
      .map(([key, shelfSlots]) => [key, new Map([...shelfSlots].filter(([id]) => id !== userBookId))]))
  }
  bookRemoved.on(({ userBookId }) => {
    const customSlots = Object.entries(slots.value)
      .filter(([key, shelfSlots]) => !isBuiltInShelf(key) && shelfSlots.has(userBookId))
    forget(userBookId)
    // The server may have put another reading of the same work in the place of the removed book.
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
    // A list that was loaded in the meantime may already include the shelf.
    customShelves.value = [...customShelves.value.filter(({ id }) => id !== shelf.id), shelf]
    return shelf
  }

  /** Replaces the books on a custom shelf. */
  async function replaceCustomBooks(id: Id, userBookIds: Id[]) {
    await call('PUT /shelves/:id/books', { params: { id }, body: { userBookIds } }).finally(invalidate).catch(async error => {
      // Either the shelf or one of the books is gone. Reloading the list shows which.
      if (isNotFound(error)) await loadCustom().catch(ignoreApiError)
      throw error
    })
    await Promise.all([loadTab(id), loadCustom()])
  }

  async function deleteCustom(id: Id) {
    await call('DELETE /shelves/:id', { params: { id } }).finally(invalidate).catch(error => {
      // The shelf was already deleted on another device.
      if (!isNotFound(error)) throw error
    })
    dropShelf(id)
  }

  function dropShelf(key: string) {
    customShelves.value = customShelves.value.filter(({ id }) => id !== key)
    slots.value = Object.fromEntries(Object.entries(slots.value).filter(([otherKey]) => otherKey !== key))
    if (tab.value === key) tab.value = 'read'
  }

  /** The slots of a tab as a single value, so that moves can be rolled back as a whole. */
  const tabSlotsOf = (key: string) => ({
    get value() {
      return { [key]: slots.value[key] ?? new Map<Id, null>() }
    },
    set value({ [key]: newSlots }: Record<string, ShelfSlots>) { moveBooks(key, newSlots) },
  })

  function moveBooks(key: string, newSlots?: ShelfSlots) {
    const currentIds = [...slots.value[key]?.keys() ?? []]
    slots.value = { ...slots.value, [key]: new Map(currentIds.map(id => [id, newSlots?.get(id) ?? null])) }
  }

  /** Shows the reader's new layout at once, and rolls it back if saving fails. */
  const arrange = (key: string, layout: ShelfLayout, send: () => Promise<ShelfLayout>) =>
    patchOptimistically(arrangements, tabSlotsOf(key), { [key]: slotsOfLayout(layout) }, async () =>
      ({ [key]: slotsOfLayout(await send()) }))

  return {
    tabs, counts, custom, customLoaded, tab, clearShelves, invalidateShelves: invalidate, arrange,
    loadTab, forget, loadCustom, createCustom, replaceCustomBooks, deleteCustom,
  }
}

/** Adjusts the server's counts for status changes that it hasn't confirmed yet. */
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
