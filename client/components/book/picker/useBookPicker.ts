import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'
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

const minSearchLength = 2
const typingPauseMs = 300

/** Offers the reader's own books, and searches the catalogue from two letters on. */
export function useBookPicker(options: BookPickerOptions) {
  const query = ref('')
  const { ownBooks, isLoadingOwnBooks, loadOwnBooks } = useOwnBooks()
  const { searchResults, isSearching, searchTypedText, stopSearch } = useCatalogueSearch(query)

  watch(query, searchTypedText)
  watch(() => options.open, isOpen => {
    if (!isOpen) return stopSearch()
    query.value = options.initial ?? ''
    searchTypedText()
    if (!ownBooks.value.length) void loadOwnBooks()
  }, { immediate: true })

  const books = computed<Book[]>(() =>
    searchResults.value ?? filterOwnBooks(ownBooks.value, query.value, options.statuses))
  const isLoading = computed(() => !searchResults.value && (isSearching.value || isLoadingOwnBooks.value))

  return { query, books, searchResults, isLoading }
}

function useOwnBooks() {
  const library = useLibraryStore()
  const ownBooks = ref<OwnBook[]>([])
  const isLoadingOwnBooks = ref(false)

  /** Loads the reader's own books. If that fails, only the catalogue is searched until the sheet opens again. */
  async function loadOwnBooks() {
    isLoadingOwnBooks.value = true
    ownBooks.value = ownBooksOf(await library.list().catch(ignoreApiError) ?? [])
    isLoadingOwnBooks.value = false
  }

  return { ownBooks, isLoadingOwnBooks, loadOwnBooks }
}

function useCatalogueSearch(query: Ref<string>) {
  const social = useSocialStore()
  /** Null while the reader's own books are shown. */
  const searchResults = ref<Book[] | null>(null)
  const isSearching = ref(false)
  const startCall = latestOnly()
  const { start: searchSoon, stop: cancelPlannedSearch } = useTimeoutFn(search, typingPauseMs, { immediate: false })

  function ignorePendingSearch() {
    cancelPlannedSearch()
    startCall() // The pending search is then no longer the newest.
  }

  function stopSearch() {
    ignorePendingSearch()
    isSearching.value = false
  }

  function searchTypedText() {
    ignorePendingSearch()
    if (query.value.trim().length >= minSearchLength) return searchSoon()
    searchResults.value = null
    isSearching.value = false
  }

  async function search() {
    const isNewest = startCall()
    isSearching.value = true
    try {
      const { results } = await call('GET /books/search', { query: { q: query.value.trim() } })
      if (isNewest()) searchResults.value = results
    } catch (error) {
      if (!isNewest()) return
      // An empty result of the previous text doesn't apply to the new text.
      if (!searchResults.value?.length) searchResults.value = null
      social.error(error)
    } finally {
      if (isNewest()) isSearching.value = false
    }
  }

  return { searchResults, isSearching, searchTypedText, stopSearch }
}
