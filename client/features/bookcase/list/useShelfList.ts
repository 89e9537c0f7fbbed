import { computed, reactive, ref, watch, type Ref } from 'vue'
import type { Tab } from '@contract/keys'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { countFilters, filterBooks, noFilters, sortBooks, type ListSort } from './bookList'

export const listTabs = ['reading', 'read', 'tbr', 'dnf'] as const satisfies Tab[]

/** Loads the books of a shelf, and filters and sorts them for the list. */
export function useShelfList() {
  const shelf = useShelfStore()
  const { locale } = useTranslate()

  const tab = computed<Tab>({
    // The bookcase may show a custom shelf, which the list doesn't have.
    get: () => listTabs.find(key => key === shelf.tab) ?? 'read',
    set: key => { shelf.tab = key },
  })
  const books = computed(() => shelf.tabs[tab.value] ?? [])
  const countOf = (key: Tab) => shelf.counts[key] ?? shelf.tabs[key]?.length
  const { loadState, load } = useTabLoads(tab)

  const sort = ref<ListSort>('date')
  const filters = ref(noFilters())
  const filterCount = computed(() => countFilters(filters.value))
  const clearFilters = () => { filters.value = noFilters() }

  const sortedBooks = computed(() => sortBooks(books.value, sort.value, tab.value, locale.value))
  const filteredBooks = computed(() => filterBooks(sortedBooks.value, filters.value, tab.value))

  const view = computed(() => {
    if (loadState.value === 'failed') return 'failed'
    if (loadState.value !== 'loaded') return 'waiting'
    if (!books.value.length) return 'empty'
    return filteredBooks.value.length ? 'books' : 'unmatched'
  })

  return { tab, books, countOf, load, sort, filters, filterCount, clearFilters, filteredBooks, view }
}

/** Loads the books of the current tab, and remembers the result for each tab. */
function useTabLoads(tab: Readonly<Ref<Tab>>) {
  const shelf = useShelfStore()
  const ui = useUiStore()
  /** Results by tab, undefined until the books of a tab have loaded or failed to load. */
  const states = reactive<Partial<Record<Tab, 'failed' | 'loaded'>>>({})
  const startCall = latestOnly()

  async function load(reportError = ui.apiError) {
    const requestedTab = tab.value
    const isNewestRequest = startCall()
    if (states[requestedTab] === 'failed') delete states[requestedTab]
    try {
      await shelf.loadTab(requestedTab)
      states[requestedTab] = 'loaded'
    } catch (error) {
      const showsCachedBooks = states[requestedTab] === 'loaded'
      const mayStillLoad = !isNewestRequest()
      if (!showsCachedBooks && !mayStillLoad) states[requestedTab] = 'failed'
      reportError(error)
    }
  }

  watch(tab, newTab => {
    const isCached = newTab in shelf.tabs
    states[newTab] = isCached ? 'loaded' : undefined
    void load()
  })
  // The list shows a placeholder until this first request ends, even if the bookcase has already loaded the books.
  void load()
  useAutoRefetch(() => {
    const hasBooks = states[tab.value] === 'loaded'
    return hasBooks ? shelf.loadTab(tab.value) : load(ui.reportErrorQuietly)
  })

  return { loadState: computed(() => states[tab.value]), load }
}
