import { computed, reactive, ref, watch } from 'vue'
import type { Tab } from '@contract/keys'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { countFilters, filterBooks, noFilters, sortBooks, type ListSort } from './bookList'

export const listTabs = ['reading', 'read', 'tbr', 'dnf'] as const satisfies Tab[]

/** Books of a shelf with the filters and order of the list. */
export function useShelfList() {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const { locale } = useTranslate()

  const tab = computed<Tab>({
    // The bookcase may show a custom shelf, which the list doesn't have.
    get: () => listTabs.find(key => key === shelf.tab) ?? 'read',
    set: key => { shelf.tab = key },
  })
  const books = computed(() => shelf.tabs[tab.value] ?? [])
  const countOf = (key: Tab) => shelf.counts[key] ?? shelf.tabs[key]?.length

  /** Result of loading each shelf. Undefined until then. */
  const states = reactive<Partial<Record<Tab, 'failed' | 'there'>>>({})

  const startCall = latestOnly()

  async function load(report = ui.apiError) {
    const key = tab.value
    const isNewest = startCall()
    if (states[key] === 'failed') delete states[key]
    try {
      await shelf.loadTab(key)
      states[key] = 'there'
    } catch (error) {
      // Only the latest request can mark its shelf as failed.
      if (isNewest()) states[key] = 'failed'
      report(error)
    }
  }
  watch(tab, key => {
    states[key] = key in shelf.tabs ? 'there' : undefined
    void load()
  })
  // The list waits for current books at first, even if the bookcase has just shown the shelf.
  void load()
  useAutoRefetch(() => states[tab.value] === 'there' ? shelf.loadTab(tab.value) : load(ui.refreshError))

  const sort = ref<ListSort>('date')
  const filters = ref(noFilters())
  const filterCount = computed(() => countFilters(filters.value))
  const clearFilters = () => { filters.value = noFilters() }

  const sorted = computed(() => sortBooks(books.value, sort.value, tab.value, locale.value))
  const shown = computed(() => filterBooks(sorted.value, filters.value, tab.value))

  const view = computed(() => {
    const state = states[tab.value]
    if (state !== 'there') return state === 'failed' ? 'failed' : 'waiting'
    if (!books.value.length) return 'empty'
    return shown.value.length ? 'books' : 'unmatched'
  })

  return { tab, books, countOf, load, sort, filters, filterCount, clearFilters, shown, view }
}
