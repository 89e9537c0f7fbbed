import { useTimeoutFn, whenever } from '@vueuse/core'
import { storeToRefs } from 'pinia'
import { computed, onBeforeUnmount, watch } from 'vue'
import { onBeforeRouteLeave, useRoute, useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useReconnectStore } from '@/stores/reconnect'
import { useSearchStore } from '@/stores/search'
import { searchRouteQuery } from '@/utils/books/searchTexts'
import { firstQueryValue } from '@/utils/browser/query'
import { useScreenClass } from '@/utils/browser/screenClass'
import { searchViewOf } from './searchView'

/** Searches while the reader types, and stores the text in the address. */
export function useSearchPage() {
  const store = useSearchStore()
  const returns = useReconnectStore()
  const { query, results, loading, error, searched } = storeToRefs(store)
  const route = useRoute()
  const router = useRouter()
  const screenClass = useScreenClass()

  const text = computed(() => query.value.trim())
  const view = computed(() => searchViewOf(store))

  const searchNow = () => { if (text.value) void store.run(text.value) }
  // Repeat a search that failed offline when the connection is back.
  whenever(() => returns.mayRefetch, () => { if (error.value === 'offline') searchNow() })

  useAutoRefetch(store.refreshStatus)

  function arrive() {
    store.init()
    const q = firstQueryValue(route.query.q)
    const book = firstQueryValue(route.query.book)
    if (q && book && screenClass.value !== 'wide') return openBook(q, book)
    if (q && q !== query.value) {
      query.value = q
      return searchNow()
    }
    // Search for a text that was typed just before the page was left.
    if (text.value !== searched.value && !loading.value && !error.value) searchNow()
  }

  /** Opens a book on its own page, since only wide screens show it beside the results. "Back" leads to the results. */
  async function openBook(q: string, book: string) {
    await router.replace({ query: { q } })
    await router.push(`/book/${book}`)
  }

  arrive()

  const { start: searchSoon, stop: wait, isPending } = useTimeoutFn(() => {
    void router.replace({ query: searchRouteQuery(text.value, route.query) })
    searchNow()
  }, 300, { immediate: false })

  watch(query, () => {
    wait()
    if (text.value) {
      loading.value = true
      searchSoon()
    } else {
      void store.run('')
      void router.replace({ query: {} })
    }
  })

  /** Postpones a pending search until the reader returns, since updating the address would stop them from leaving. */
  function leavePage() {
    if (!isPending.value) return
    wait()
    loading.value = false
    error.value = null
  }
  onBeforeRouteLeave(leavePage)
  onBeforeUnmount(leavePage)

  /** Book beside the results on wide screens. */
  const openedBook = computed(() => {
    if (screenClass.value !== 'wide' || view.value !== 'results') return
    return results.value.find(({ id }) => id === route.query.book) ?? results.value[0]
  })
  const sidePanelRoute = (book: Id) => ({ query: { q: searched.value, ...route.query, book } })

  return { view, openedBook, sidePanelRoute, searchNow }
}
