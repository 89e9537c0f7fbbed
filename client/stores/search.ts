import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Genre, Status } from '@contract/keys'
import type { Book, Id, SearchResponse } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { staleGuard, latestOnly } from '@/core/latest'
import { logUnexpectedError } from '@/core/logErrors'
import { storeRecentSearches, readRecentSearches } from '@/core/recentSearches'
import { translator } from '@/i18n'
import { addRecentSearch } from '@/utils/books/searchTexts'
import { encodeQuery } from '@/utils/browser/query'
import { booksChanged, bookTextsChanged, readerChanged, workStatusChanged } from './events'
import { useLibraryStore } from './library'

const maxResults = 40

/** A pause while typing starts a search for half a title. A further search within this time replaces it in `recent`. */
const continuedTypingMs = 2000

/** The book search. It searches the server's own catalogue first, then the slower external one. */
export const useSearchStore = defineStore('search', () => {
  const library = useLibraryStore()
  /** The text in the search field, set by the page. */
  const query = ref('')
  const results = ref<Book[]>([])
  /** The text whose results are shown. */
  const searched = ref('')
  const loading = ref(false)
  /** Error code of the last search. */
  const error = ref<string | null>(null)
  const recent = ref<string[]>([])
  const genre = ref<Genre | null>(null)
  const selectedLangs = ref<string[] | null>(null)
  /** The languages to search in. By default, they include the app's language. */
  const langs = computed({
    get: () => selectedLangs.value ?? [...new Set(['nl', 'en', translator.locale.value])],
    set: codes => { selectedLangs.value = codes },
  })
  /** A corrected search text that has results. */
  const suggestion = ref<string | null>(null)
  const remoteLoading = ref(false)
  const startCall = latestOnly()
  const { loadFresh, invalidate } = staleGuard()
  booksChanged.on(invalidate)
  // Makes the search page search again when the reader returns to it.
  bookTextsChanged.on(() => { searched.value = '' })

  readerChanged.on(() => {
    query.value = ''
    clearResults()
    recent.value = []
    genre.value = null
    selectedLangs.value = null
  })

  function clearResults() {
    results.value = []
    searched.value = ''
    suggestion.value = null
    error.value = null
    loading.value = false
    remoteLoading.value = false
  }

  const init = () => { recent.value = readRecentSearches() }

  function setRecent(texts: string[]) {
    recent.value = texts
    storeRecentSearches(texts)
  }
  const clearRecent = () => setRecent([])

  let lastSearch = { text: '', at: 0, recentBefore: recent.value }
  function addToRecent(text: string) {
    const isExtended = text.startsWith(lastSearch.text) || lastSearch.text.startsWith(text)
    const isSoonAfter = Date.now() - lastSearch.at < continuedTypingMs
    const replacesLast = recent.value[0] === lastSearch.text && isExtended && isSoonAfter
    lastSearch = { text, at: Date.now(), recentBefore: replacesLast ? lastSearch.recentBefore : recent.value }
    setRecent(addRecentSearch(lastSearch.recentBefore, text))
  }

  const searchParams = () =>
    ({ q: query.value.trim(), limit: 20, genre: genre.value, lang: langs.value.join(',') || null })
  type SearchParams = ReturnType<typeof searchParams>
  /** All search parameters as a text. If it changes, the results are stale. */
  const paramsKey = () => encodeQuery(searchParams())

  /** Searches for the text in the field. Never rejects, but sets `error`. */
  async function run(text: string) {
    const searchText = text.trim()
    if (!searchText) return clearResults()

    const params = searchParams()
    const key = paramsKey()
    const isNewest = startCall()
    const isCurrent = () => isNewest() && query.value.trim() === searchText && paramsKey() === key
    loading.value = true
    error.value = null
    remoteLoading.value = false
    try {
      await searchBothCatalogues(searchText, params, isCurrent)
      if (isCurrent()) searched.value = searchText
    } catch (thrown) {
      logUnexpectedError(thrown)
      if (isCurrent()) error.value = thrown instanceof ApiError ? thrown.code : 'unknown'
    } finally {
      if (isCurrent()) {
        loading.value = false
        remoteLoading.value = false
      }
    }
  }

  async function searchBothCatalogues(searchText: string, params: SearchParams, isCurrent: () => boolean) {
    const local = await loadFresh(() => call('GET /books/search', { query: { ...params, defer: 'true' } }))
    if (!isCurrent()) return
    addToRecent(searchText)
    showLocalResults(local, searchText)
    if (!local.pending) return
    remoteLoading.value = true
    await searchExternalCatalogue(params, isCurrent)
  }

  function showLocalResults(local: SearchResponse, searchText: string) {
    results.value = local.results
    library.reapplyPendingStatuses()
    suggestion.value = local.suggestion
    const canStopWaiting = local.results.length > 0
    if (canStopWaiting) {
      searched.value = searchText
      loading.value = false
    }
  }

  /** Adds results from the external catalogue. If it fails, the error is shown only if there are no other results. */
  async function searchExternalCatalogue(params: SearchParams, isCurrent: () => boolean) {
    try {
      const remote = await call('GET /books/search/remote', { query: params })
      if (!isCurrent()) return
      const knownBooks = new Map(results.value.map(book => [book.id, book]))
      const newBooks = remote.results.filter(({ id }) => !knownBooks.has(id))
      // Only the external catalogue knows the titles of some editions.
      for (const { id, title } of remote.results) {
        const knownBook = knownBooks.get(id)
        if (knownBook) knownBook.title = title
      }
      const maxNewBooks = Math.max(0, maxResults - knownBooks.size)
      results.value.push(...newBooks.slice(0, maxNewBooks))
      if (!results.value.length) suggestion.value = remote.suggestion
    } catch (error) {
      if (!results.value.length) throw error
      logUnexpectedError(error)
    }
  }

  /** Updates the status of the results after changes on other devices, without changing their order. */
  async function refreshStatus() {
    if (!searched.value) return
    const response = await loadFresh(() => call('GET /books/search', { query: { ...searchParams(), defer: 'true' } }))
    for (const { id, myStatus, myUserBookId } of response.results) setStatus(id, myStatus, myUserBookId)
    library.reapplyPendingStatuses()
  }

  function setStatus(workId: Id, status: Status | null, userBookId: Id | null) {
    const book = results.value.find(({ id }) => id === workId)
    if (book) Object.assign(book, { myStatus: status, myUserBookId: userBookId })
  }
  workStatusChanged.on(({ workId, status, userBookId }) => setStatus(workId, status, userBookId))

  return {
    query, results, searched, loading, error, recent, genre, langs, suggestion, remoteLoading,
    init, clearRecent, paramsKey, run, refreshStatus, setStatus,
  }
})
