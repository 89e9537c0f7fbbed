import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { tabs } from '@contract/keys'
import type { CustomShelf, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { useShelfStore } from '@/stores/bookcase'
import { useReconnectStore } from '@/stores/reconnect'
import { useUiStore } from '@/stores/ui'

/** Creates or deletes a custom shelf, or changes its books. */
export function useShelfSheet(showShelf: (tab: string) => void) {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const reconnect = useReconnectStore()

  const isOpen = ref(false)
  /** Null for a new shelf. */
  const editedShelf = ref<CustomShelf | null>(null)
  const name = ref('')
  const chosenIds = ref(new Set<Id>())
  /** Books on the shelf when the sheet was opened. */
  let savedIds: ReadonlySet<Id> = new Set()
  const loading = ref(false)
  /** Whether the books of the shelf have loaded. Before that, they can't be changed. */
  const booksLoaded = ref(false)
  const libraryBooks = computed(() => tabs.flatMap(tab => shelf.tabs[tab] ?? []))
  const candidates = computed(() => booksLoaded.value ? libraryBooks.value : [])
  const busy = ref(false)
  let openingCount = 0

  const isDeleted = (id: Id) => !shelf.custom.some(custom => custom.id === id)

  function open(shelfToEdit: CustomShelf | null): Promise<void> {
    openingCount++
    busy.value = false
    editedShelf.value = shelfToEdit
    name.value = shelfToEdit?.name ?? ''
    chosenIds.value = new Set()
    booksLoaded.value = false
    isOpen.value = true
    return loadBooks(shelfToEdit)
  }

  /** Returns a function that later checks whether the sheet has been opened again. */
  function createReopenCheck() {
    const countBefore = openingCount
    return () => openingCount !== countBefore
  }

  async function loadBooks(shelfToEdit: CustomShelf | null) {
    const wasReopened = createReopenCheck()
    loading.value = true
    try {
      const [shelfBooks] = await Promise.all([
        shelfToEdit ? shelf.loadTab(shelfToEdit.id) : [],
        ...tabs.map(tab => shelf.tabs[tab] ?? shelf.loadTab(tab)),
      ])
      if (wasReopened()) return
      savedIds = new Set(shelfBooks.map(({ id }) => id))
      chosenIds.value = new Set(savedIds)
      booksLoaded.value = true
    } catch (error) {
      if (wasReopened()) return
      ui.apiError(error)
      const isDeletedElsewhere = shelfToEdit && isDeleted(shelfToEdit.id)
      if (isDeletedElsewhere) close()
    } finally {
      if (!wasReopened()) loading.value = false
    }
  }

  // Load the books again when the connection is back.
  whenever(() => reconnect.mayRefetch, () => {
    if (isOpen.value && !booksLoaded.value && !loading.value) void loadBooks(editedShelf.value)
  })

  function toggle(id: Id) {
    const wasChosen = chosenIds.value.delete(id)
    if (!wasChosen) chosenIds.value.add(id)
  }

  const close = () => { isOpen.value = false }

  /** Sends a change, and closes the sheet only if it succeeds. */
  async function saveAndClose(sendChange: () => Promise<unknown>) {
    const wasReopened = createReopenCheck()
    busy.value = true
    try {
      await sendChange()
      if (!wasReopened()) close()
    } catch (error) {
      ui.apiError(error)
    } finally {
      if (!wasReopened()) busy.value = false
    }
  }

  /** Leaves out books that another device has removed from the library. */
  function withoutRemovedBooks(ids: ReadonlySet<Id>): Id[] {
    const libraryIds = new Set(libraryBooks.value.map(({ id }) => id))
    return [...ids].filter(id => libraryIds.has(id))
  }

  async function createShelf(shelfName: string, bookIds: ReadonlySet<Id>): Promise<CustomShelf> {
    const sendShelf = () => shelf.createCustom(shelfName, withoutRemovedBooks(bookIds))
    return sendShelf().catch(async error => {
      const isBookMissing = isNotFound(error)
      if (!isBookMissing) throw error
      await Promise.all(tabs.map(tab => shelf.loadTab(tab)))
      return sendShelf()
    })
  }

  /** Saves the changed books of a shelf, and keeps changes from other devices. */
  async function updateBooks(shelfId: Id, idsBefore: ReadonlySet<Id>, idsAfter: ReadonlySet<Id>) {
    const currentIds = (await shelf.loadTab(shelfId)).map(({ id }) => id)
    const remainingIds = currentIds.filter(id => idsAfter.has(id) || !idsBefore.has(id))
    const addedIds = withoutRemovedBooks(idsAfter).filter(id => !idsBefore.has(id))
    await shelf.replaceCustomBooks(shelfId, [...new Set([...remainingIds, ...addedIds])])
  }

  async function saveNewShelf(bookIds: ReadonlySet<Id>) {
    const { id } = await createShelf(name.value.trim(), bookIds)
    ui.toast('kast.custom.created', 'info')
    showShelf(id)
  }

  async function saveEditedShelf({ id }: CustomShelf, bookIds: ReadonlySet<Id>) {
    try {
      await updateBooks(id, savedIds, bookIds)
    } catch (error) {
      // If another device has deleted the shelf, saving again creates a new one with the same books.
      if (editedShelf.value?.id === id && isDeleted(id)) editedShelf.value = null
      throw error
    }
  }

  const save = () => saveAndClose(() => {
    // Copy the selection, since the sheet may show another shelf before the response arrives.
    const bookIds = new Set(chosenIds.value)
    return editedShelf.value ? saveEditedShelf(editedShelf.value, bookIds) : saveNewShelf(bookIds)
  })

  const remove = () => saveAndClose(async () => {
    if (!editedShelf.value) return
    await shelf.deleteCustom(editedShelf.value.id)
    ui.toast('kast.custom.deleted', 'info')
  })

  return {
    isOpen, editedShelf, name, chosenIds, candidates, loading, booksLoaded, busy, open, toggle, close, save, remove,
  }
}
