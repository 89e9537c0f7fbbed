import { useTimeoutFn, whenever } from '@vueuse/core'
import { computed, onBeforeUnmount, watch, type Ref } from 'vue'
import { onBeforeRouteLeave, useRoute, useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useReconnectStore } from '@/stores/reconnect'
import { useSearchStore } from '@/stores/search'
import { searchRouteQuery } from '@/utils/books/searchTexts'
import { firstQueryValue } from '@/utils/browser/query'
import { useScreenClass } from '@/utils/browser/screenClass'
import { searchViewOf, type SearchView } from './searchView'

const typingPauseMs = 300

/** Searches while the reader types, and stores the text in the page's URL. */
export function useSearchPage() {
  const store = useSearchStore()
  const reconnect = useReconnectStore()

  function searchNow() {
    const searchText = store.query.trim()
    if (searchText) void store.run(searchText)
  }
  // Repeat a search that failed offline when the connection is back.
  whenever(() => reconnect.mayRefetch, () => { if (store.error === 'offline') searchNow() })
  useAutoRefetch(store.refreshStatus)

  store.init()
  useInitialSearch(searchNow)
  useSearchWhileTyping(searchNow)
  const view = computed(() => searchViewOf(store))
  return { view, searchNow, ...useOpenedBook(view) }
}

/** Searches for the text in the URL or the search field. Except on wide screens, a book in the URL opens instead. */
function useInitialSearch(searchNow: () => void) {
  const store = useSearchStore()
  const route = useRoute()
  const router = useRouter()
  const screenClass = useScreenClass()

  /** Opens a book on its own page, since only wide screens show it beside the results. "Back" leads to the results. */
  async function redirectToBookPage(bookId: string, textForBack: string) {
    await router.replace({ query: { q: textForBack } })
    await router.push(`/book/${bookId}`)
  }

  const textInUrl = firstQueryValue(route.query.q)
  const bookIdInUrl = firstQueryValue(route.query.book)
  const hasSidePanel = screenClass.value === 'wide'
  const shouldOpenBookPage = textInUrl && bookIdInUrl && !hasSidePanel
  const hasNewTextInUrl = textInUrl && textInUrl !== store.query
  if (shouldOpenBookPage) {
    void redirectToBookPage(bookIdInUrl, textInUrl)
  } else if (hasNewTextInUrl) {
    store.query = textInUrl
    searchNow()
  } else {
    // The reader may have left the page while typing, before the search started.
    const hasUnsearchedText = store.query.trim() !== store.searched
    if (hasUnsearchedText && !store.loading && !store.error) searchNow()
  }
}

function useSearchWhileTyping(searchNow: () => void) {
  const store = useSearchStore()
  const route = useRoute()
  const router = useRouter()

  const clearResults = () => { void store.run('') }
  function storeTextInUrlAndSearch() {
    void router.replace({ query: searchRouteQuery(store.query.trim(), route.query) })
    searchNow()
  }
  const {
    start: scheduleSearch, stop: clearSearchTimer, isPending: isSearchScheduled,
  } = useTimeoutFn(storeTextInUrlAndSearch, typingPauseMs, { immediate: false })

  watch(() => store.query, text => {
    clearSearchTimer()
    if (text.trim()) {
      store.loading = true
      scheduleSearch()
    } else {
      clearResults()
      void router.replace({ query: {} })
    }
  })

  /** Cancels a scheduled search, which would update the URL and so interrupt the navigation to another page. */
  function cancelScheduledSearch() {
    if (!isSearchScheduled.value) return
    clearSearchTimer()
    store.loading = false
    store.error = null
  }
  onBeforeRouteLeave(cancelScheduledSearch)
  onBeforeUnmount(cancelScheduledSearch)
}

/** Book beside the results on wide screens. */
function useOpenedBook(view: Readonly<Ref<SearchView>>) {
  const store = useSearchStore()
  const route = useRoute()
  const screenClass = useScreenClass()

  const openedBook = computed(() => {
    const hasSidePanel = screenClass.value === 'wide' && view.value === 'results'
    if (!hasSidePanel) return
    const bookInUrl = store.results.find(({ id }) => id === route.query.book)
    return bookInUrl ?? store.results[0]
  })
  const sidePanelRoute = (bookId: Id) => ({ query: { q: store.searched, ...route.query, book: bookId } })
  return { openedBook, sidePanelRoute }
}
