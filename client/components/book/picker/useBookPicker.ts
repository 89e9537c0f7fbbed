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
  const { searchResults, isSearching, scheduleSearch, stopSearch } = useCatalogueSearch(query)

  watch(query, scheduleSearch)
  watch(() => options.open, isOpen => {
    if (!isOpen) return stopSearch()
    query.value = options.initial ?? ''
    scheduleSearch()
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
  const ignoreEarlierSearches = latestOnly()
  const typingTimer = useTimeoutFn(searchCatalogue, typingPauseMs, { immediate: false })

  const showOwnBooks = () => { searchResults.value = null }

  function stopSearch() {
    typingTimer.stop()
    ignoreEarlierSearches()
    isSearching.value = false
  }

  function scheduleSearch() {
    typingTimer.stop()
    ignoreEarlierSearches()
    const isLongEnough = query.value.trim().length >= minSearchLength
    if (isLongEnough) return typingTimer.start()
    showOwnBooks()
    isSearching.value = false
  }

  async function searchCatalogue() {
    const isNewest = ignoreEarlierSearches()
    isSearching.value = true
    try {
      const { results } = await call('GET /books/search', { query: { q: query.value.trim() } })
      if (isNewest()) searchResults.value = results
    } catch (error) {
      if (!isNewest()) return
      // An empty result of the previous text doesn't apply to the new text.
      const hasResults = !!searchResults.value?.length
      if (!hasResults) showOwnBooks()
      social.error(error)
    } finally {
      if (isNewest()) isSearching.value = false
    }
  }

  return { searchResults, isSearching, scheduleSearch, stopSearch }
}
