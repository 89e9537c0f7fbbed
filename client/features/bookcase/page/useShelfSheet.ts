import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { tabs } from '@contract/keys'
import type { CustomShelf, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { latestOnly } from '@/core/latest'
import { useShelfStore } from '@/stores/bookcase'
import { useReconnectStore } from '@/stores/reconnect'
import { useUiStore } from '@/stores/ui'

/** Makes an own shelf, or changes which books stand on one. */
export function useShelfSheet(show: (tab: string) => void) {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const returns = useReconnectStore()

  const isOpen = ref(false)
  /** Null for a new one. */
  const editedShelf = ref<CustomShelf | null>(null)
  const name = ref('')
  const chosen = ref(new Set<Id>())
  /** What stood on the shelf when the sheet was opened. */
  let found: ReadonlySet<Id> = new Set()
  const loading = ref(false)
  /** Not before it is known what stands on the shelf may that be replaced. */
  const ready = ref(false)
  const library = computed(() => tabs.flatMap(tab => shelf.tabs[tab] ?? []))
  const candidates = computed(() => ready.value ? library.value : [])
  const busy = ref(false)
  const startCall = latestOnly()
  /** Whether no other shelf has been opened since. */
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
      const [own] = await Promise.all([
        custom ? shelf.loadTab(custom.id) : [],
        ...tabs.map(tab => shelf.tabs[tab] ?? shelf.loadTab(tab)),
      ])
      if (!isStillThis()) return
      found = new Set(own.map(({ id }) => id))
      chosen.value = new Set(found)
      ready.value = true
    } catch (error) {
      if (!isStillThis()) return
      ui.apiError(error)
      // Deleted on another device.
      if (custom && !shelf.custom.some(({ id }) => id === custom.id)) close()
    } finally {
      if (isStillThis()) loading.value = false
    }
  }

  // Books that got lost on the way come as soon as there is a connection.
  whenever(() => returns.mayRefetch, () => {
    if (isOpen.value && !ready.value && !loading.value) void load(editedShelf.value)
  })

  function toggle(id: Id) {
    if (!chosen.value.delete(id)) chosen.value.add(id)
  }

  const close = () => { isOpen.value = false }

  /** The sheet stays open with all that is in it when the server refuses. */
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

  /** What has left the library on another device can't be put on a shelf. */
  function stillThere(books: ReadonlySet<Id>): Id[] {
    const there = new Set(library.value.map(({ id }) => id))
    return [...books].filter(id => there.has(id))
  }

  async function make(title: string, books: ReadonlySet<Id>): Promise<CustomShelf> {
    const send = () => shelf.createCustom(title, stillThere(books))
    return send().catch(async error => {
      if (!isNotFound(error)) throw error
      await Promise.all(tabs.map(tab => shelf.loadTab(tab)))
      return send()
    })
  }

  /** What another device has put on the shelf or taken off it meanwhile stays so: only what was chosen here changes. */
  async function fill(id: Id, before: ReadonlySet<Id>, books: ReadonlySet<Id>) {
    const now = (await shelf.loadTab(id)).map(book => book.id)
    const kept = now.filter(book => books.has(book) || !before.has(book))
    const added = stillThere(books).filter(book => !before.has(book))
    await shelf.replaceCustomBooks(id, [...new Set([...kept, ...added])])
  }

  const save = () => attempt(async () => {
    // While the answers are on their way, the sheet may already show another shelf.
    const books = new Set(chosen.value)
    if (!editedShelf.value) {
      const { id } = await make(name.value.trim(), books)
      ui.toast('kast.custom.created', 'info')
      return show(id)
    }
    const { id } = editedShelf.value
    await fill(id, found, books).catch(error => {
      // Deleted on another device. Saved once more, it is a new one with the same books.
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
