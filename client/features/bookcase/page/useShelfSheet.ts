import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { tabs } from '@contract/keys'
import type { CustomShelf, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { latestOnly } from '@/core/latest'
import { useShelfStore } from '@/stores/bookcase'
import { useReconnectStore } from '@/stores/reconnect'
import { useUiStore } from '@/stores/ui'

/** Creates a custom shelf, or changes its books. */
export function useShelfSheet(show: (tab: string) => void) {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const returns = useReconnectStore()

  const isOpen = ref(false)
  /** Null for a new shelf. */
  const editedShelf = ref<CustomShelf | null>(null)
  const name = ref('')
  const chosen = ref(new Set<Id>())
  /** Books on the shelf when the sheet was opened. */
  let savedIds: ReadonlySet<Id> = new Set()
  const loading = ref(false)
  /** Whether the books of the shelf have loaded. Before that, they can't be changed. */
  const ready = ref(false)
  const library = computed(() => tabs.flatMap(tab => shelf.tabs[tab] ?? []))
  const candidates = computed(() => ready.value ? library.value : [])
  const busy = ref(false)
  const startCall = latestOnly()
  /** Whether the same shelf is still open. */
  let isNewest = startCall()

  function open(custom: CustomShelf | null): Promise<void> {
    isNewest = startCall()
    busy.value = false
    editedShelf.value = custom
    name.value = custom?.name ?? ''
    chosen.value = new Set()
    ready.value = false
    isOpen.value = true
    return load(custom)
  }

  async function load(custom: CustomShelf | null) {
    const isStillThis = isNewest
    loading.value = true
    try {
      const [shelfBooks] = await Promise.all([
        custom ? shelf.loadTab(custom.id) : [],
        ...tabs.map(tab => shelf.tabs[tab] ?? shelf.loadTab(tab)),
      ])
      if (!isStillThis()) return
      savedIds = new Set(shelfBooks.map(({ id }) => id))
      chosen.value = new Set(savedIds)
      ready.value = true
    } catch (error) {
      if (!isStillThis()) return
      ui.apiError(error)
      // Another device has deleted the shelf.
      if (custom && !shelf.custom.some(({ id }) => id === custom.id)) close()
    } finally {
      if (isStillThis()) loading.value = false
    }
  }

  // Load the books again when the connection is back.
  whenever(() => returns.mayRefetch, () => {
    if (isOpen.value && !ready.value && !loading.value) void load(editedShelf.value)
  })

  function toggle(id: Id) {
    if (!chosen.value.delete(id)) chosen.value.add(id)
  }

  const close = () => { isOpen.value = false }

  /** Sends a change, and closes the sheet only if it succeeds. */
  async function attempt(change: () => Promise<unknown>) {
    const isStillThis = isNewest
    busy.value = true
    try {
      await change()
      if (isStillThis()) close()
    } catch (error) {
      ui.apiError(error)
    } finally {
      if (isStillThis()) busy.value = false
    }
  }

  /** Leaves out books that another device has removed from the library. */
  function stillThere(books: ReadonlySet<Id>): Id[] {
    const there = new Set(library.value.map(({ id }) => id))
    return [...books].filter(id => there.has(id))
  }

  async function createShelf(title: string, books: ReadonlySet<Id>): Promise<CustomShelf> {
    const send = () => shelf.createCustom(title, stillThere(books))
    return send().catch(async error => {
      if (!isNotFound(error)) throw error
      await Promise.all(tabs.map(tab => shelf.loadTab(tab)))
      return send()
    })
  }

  /** Saves the changed books of a shelf, and keeps changes from other devices. */
  async function updateBooks(id: Id, before: ReadonlySet<Id>, books: ReadonlySet<Id>) {
    const now = (await shelf.loadTab(id)).map(book => book.id)
    const keptIds = now.filter(book => books.has(book) || !before.has(book))
    const added = stillThere(books).filter(book => !before.has(book))
    await shelf.replaceCustomBooks(id, [...new Set([...keptIds, ...added])])
  }

  const save = () => attempt(async () => {
    // Copy the selection, since the sheet may show another shelf before the response arrives.
    const books = new Set(chosen.value)
    if (!editedShelf.value) {
      const { id } = await createShelf(name.value.trim(), books)
      ui.toast('kast.custom.created', 'info')
      return show(id)
    }
    const { id } = editedShelf.value
    await updateBooks(id, savedIds, books).catch(error => {
      // Another device has deleted the shelf. Saving again creates a new one with the same books.
      if (editedShelf.value?.id === id && !shelf.custom.some(custom => custom.id === id)) editedShelf.value = null
      throw error
    })
  })

  const remove = () => attempt(async () => {
    if (!editedShelf.value) return
    await shelf.deleteCustom(editedShelf.value.id)
    ui.toast('kast.custom.deleted', 'info')
  })

  return { isOpen, editedShelf, name, chosen, candidates, loading, ready, busy, open, toggle, close, save, remove }
}
