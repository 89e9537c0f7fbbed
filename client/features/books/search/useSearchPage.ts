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

/** Searches while the reader types, and keeps the text in the address. */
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
  // What failed for want of a connection is searched for as soon as there is one.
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
    // The page was left before the last text had been searched for.
    if (text.value !== searched.value && !loading.value && !error.value) searchNow()
  }

  /** Only wide screens show a book beside the results; elsewhere it has a page, from which the way back leads here. */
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

  /** What has been typed last is searched for on return. Its address would now keep the reader from leaving. */
  function leave() {
    if (!isPending.value) return
    wait()
    loading.value = false
    error.value = null
  }
  onBeforeRouteLeave(leave)
  onBeforeUnmount(leave)

  /** The book beside the results of a wide screen. */
  const openedBook = computed(() => {
    if (screenClass.value !== 'wide' || view.value !== 'results') return
    return results.value.find(({ id }) => id === route.query.book) ?? results.value[0]
  })
  const sidePanelRoute = (book: Id) => ({ query: { q: searched.value, ...route.query, book } })

  return { view, openedBook, sidePanelRoute, searchNow }
}
