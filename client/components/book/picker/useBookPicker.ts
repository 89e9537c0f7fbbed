/*
 * Holds the state of a sheet in which readers pick a book. One part loads the reader's own books,
 * the other searches the catalogue after a pause in typing, and both write to separate refs.
 * `books` joins them: search results win while they exist, and null results mean that the own
 * books are shown, filtered by the same query. Both parts use `latestOnly`, so an answer counts
 * only if no newer call has started since.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch, type Ref } from 'vue'
import type { Book, TbrLetters } from '@contract/records'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { filterOwnBooks, ownBooksOf, type OwnBook } from './ownBooks'

interface BookPickerOptions {
  open: boolean
  initial?: string
  loadTbrLetters?: () => Promise<TbrLetters>
}

const minSearchLength = 2
const typingPauseMs = 300

/** Offers the reader's own books, and searches the catalogue from two letters on. */
export function useBookPicker(options: BookPickerOptions) {
  const query = ref('')
  const { ownBooks, isLoadingOwnBooks, hasFailed, loadOwnBooks } = useOwnBooks(options)
  const { searchResults, isSearching, scheduleSearch, stopSearch } = useCatalogueSearch(query)

  watch(query, scheduleSearch)
  watch(() => options.open, isOpen => {
    if (!isOpen) return stopSearch()
    query.value = options.initial ?? ''
    // Called directly as well, since the watcher of `query` doesn't run if the sheet opens with
    // the same text as before.
    scheduleSearch()
    // The letters may have changed since the sheet was last open.
    if (options.loadTbrLetters) ownBooks.value = []
    if (!ownBooks.value.length) void loadOwnBooks()
  }, { immediate: true })
  useAutoRefetch(() => options.open && loadOwnBooks())

  // An empty result stays an empty list. Only null falls back to the own books.
  const books = computed<Book[]>(() => searchResults.value ?? filterOwnBooks(ownBooks.value, query.value))
  const isLoading = computed(() => !searchResults.value && (isSearching.value || isLoadingOwnBooks.value))

  /** Whether to offer a retry. Sheets without letters don't, since their readers can search the catalogue instead. */
  const canRetry = computed(() =>
    !!options.loadTbrLetters && hasFailed.value && !searchResults.value && !books.value.length)

  return { query, books, searchResults, isLoading, canRetry, loadOwnBooks }
}

function useOwnBooks(options: BookPickerOptions) {
  const library = useLibraryStore()
  const ui = useUiStore()
  const ownBooks = ref<OwnBook[]>([])
  const isLoadingOwnBooks = ref(false)
  const hasFailed = ref(false)
  const startLoad = latestOnly()

  async function loadOwnBooks() {
    const isNewest = startLoad()
    // Shows loading only if there is nothing to show yet, so a refetch leaves the visible list in
    // place.
    isLoadingOwnBooks.value = !ownBooks.value.length
    try {
      // Without a loader the letters are undefined, and `ownBooksOf` takes them from the titles.
      // With one, both requests must succeed, and a failure of either keeps the previous list.
      const [books, tbrLetters] = await Promise.all([library.list(), options.loadTbrLetters?.()])
      if (!isNewest()) return
      ownBooks.value = ownBooksOf(books, tbrLetters)
      hasFailed.value = false
    } catch (error) {
      ui.reportErrorQuietly(error)
      if (isNewest()) hasFailed.value = true
    } finally {
      if (isNewest()) isLoadingOwnBooks.value = false
    }
  }

  return { ownBooks, isLoadingOwnBooks, hasFailed, loadOwnBooks }
}

function useCatalogueSearch(query: Ref<string>) {
  const social = useSocialStore()
  /** Null while the reader's own books are shown. */
  const searchResults = ref<Book[] | null>(null)
  const isSearching = ref(false)
  const ignoreEarlierSearches = latestOnly()
  const typingTimer = useTimeoutFn(searchCatalogue, typingPauseMs, { immediate: false })

  const showOwnBooks = () => { searchResults.value = null }

  // A search can be waiting for the timer or for the server, so both are ended.
  function stopSearch() {
    typingTimer.stop()
    ignoreEarlierSearches()
    // Needed here because an outdated request no longer resets this flag itself.
    isSearching.value = false
  }

  function scheduleSearch() {
    typingTimer.stop()
    // Makes a running request outdated as soon as the text changes, not only when the next search
    // starts. Results already shown stay until new ones arrive or the text gets too short.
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
