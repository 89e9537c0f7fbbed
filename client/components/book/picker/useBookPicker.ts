import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { Status } from '@contract/keys'
import type { Book } from '@contract/records'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'
import { filterOwnBooks, ownBooksOf, type OwnBook } from './ownBooks'

interface BookPickerOptions {
  open: boolean
  initial?: string
  statuses?: readonly Status[]
}

/** Offers the reader's own books, and searches the catalogue from two letters on. */
export function useBookPicker(options: BookPickerOptions) {
  const library = useLibraryStore()
  const social = useSocialStore()

  const query = ref('')
  const ownBooks = ref<OwnBook[]>([])
  /** Search results, or null while the reader's own books are shown. */
  const found = ref<Book[] | null>(null)
  const searching = ref(false)
  const loadingOwn = ref(false)
  const waiting = computed(() => !found.value && (searching.value || loadingOwn.value))
  const books = computed<Book[]>(() => found.value ?? filterOwnBooks(ownBooks.value, query.value, options.statuses))

  const startCall = latestOnly()
  const { start: searchSoon, stop: wait } = useTimeoutFn(search, 300, { immediate: false })

  /** Ignores pending searches, since the text has changed or the sheet was closed. */
  function dropSearch() {
    wait()
    startCall()
  }

  function followText() {
    dropSearch()
    if (query.value.trim().length >= 2) return searchSoon()
    found.value = null
    searching.value = false
  }
  watch(query, followText)

  watch(() => options.open, isOpen => {
    if (!isOpen) {
      dropSearch()
      searching.value = false
      return
    }
    query.value = options.initial ?? ''
    followText()
    if (!ownBooks.value.length) void loadOwn()
  }, { immediate: true })

  /** Loads the reader's own books. If that fails, only the catalogue is searched until the sheet opens again. */
  async function loadOwn() {
    loadingOwn.value = true
    ownBooks.value = ownBooksOf(await library.list().catch(ignoreApiError) ?? [])
    loadingOwn.value = false
  }

  async function search() {
    const isNewest = startCall()
    searching.value = true
    try {
      const { results } = await call('GET /books/search', { query: { q: query.value.trim() } })
      if (isNewest()) found.value = results
    } catch (error) {
      if (!isNewest()) return
      // An empty result of the previous text doesn't apply to this one.
      if (!found.value?.length) found.value = null
      social.error(error)
    } finally {
      if (isNewest()) searching.value = false
    }
  }

  return { query, books, found, waiting }
}
