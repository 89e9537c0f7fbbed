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

/** Searches while the reader types, and stores the text in the address. */
export function useSearchPage() {
  const store = useSearchStore()
  const reconnect = useReconnectStore()

  function searchNow() {
    const text = store.query.trim()
    if (text) void store.run(text)
  }
  // Repeat a search that failed offline when the connection is back.
  whenever(() => reconnect.mayRefetch, () => { if (store.error === 'offline') searchNow() })
  useAutoRefetch(store.refreshStatus)

  store.init()
  useSearchInAddress(searchNow)
  useSearchWhileTyping(searchNow)
  const view = computed(() => searchViewOf(store))
  return { view, searchNow, ...useOpenedBook(view) }
}

/** Searches for the text in the address when the page opens, or opens the book in it. */
function useSearchInAddress(searchNow: () => void) {
  const store = useSearchStore()
  const route = useRoute()
  const router = useRouter()
  const screenClass = useScreenClass()

  /** Opens a book on its own page, since only wide screens show it beside the results. "Back" leads to the results. */
  async function openBookPage(text: string, bookId: string) {
    await router.replace({ query: { q: text } })
    await router.push(`/book/${bookId}`)
  }

  const text = firstQueryValue(route.query.q)
  const bookId = firstQueryValue(route.query.book)
  const hasSidePanel = screenClass.value === 'wide'
  if (text && bookId && !hasSidePanel) {
    void openBookPage(text, bookId)
  } else if (text && text !== store.query) {
    store.query = text
    searchNow()
  } else {
    // Search for a text that was typed just before the page was left.
    const isUnsearched = store.query.trim() !== store.searched
    if (isUnsearched && !store.loading && !store.error) searchNow()
  }
}

function useSearchWhileTyping(searchNow: () => void) {
  const store = useSearchStore()
  const route = useRoute()
  const router = useRouter()

  const { start: scheduleSearch, stop: cancelSearch, isPending } = useTimeoutFn(() => {
    void router.replace({ query: searchRouteQuery(store.query.trim(), route.query) })
    searchNow()
  }, typingPauseMs, { immediate: false })

  watch(() => store.query, text => {
    cancelSearch()
    if (text.trim()) {
      store.loading = true
      scheduleSearch()
    } else {
      void store.run('')
      void router.replace({ query: {} })
    }
  })

  /** Postpones a pending search, which would update the address and so interrupt the navigation to another page. */
  function postponeSearch() {
    if (!isPending.value) return
    cancelSearch()
    store.loading = false
    store.error = null
  }
  onBeforeRouteLeave(postponeSearch)
  onBeforeUnmount(postponeSearch)
}

/** Book beside the results on wide screens. */
function useOpenedBook(view: Readonly<Ref<SearchView>>) {
  const store = useSearchStore()
  const route = useRoute()
  const screenClass = useScreenClass()

  const openedBook = computed(() => {
    const hasSidePanel = screenClass.value === 'wide' && view.value === 'results'
    if (!hasSidePanel) return
    return store.results.find(({ id }) => id === route.query.book) ?? store.results[0]
  })
  const sidePanelRoute = (bookId: Id) => ({ query: { q: store.searched, ...route.query, book: bookId } })
  return { openedBook, sidePanelRoute }
}
