import { computed, reactive, ref, watch } from 'vue'
import type { Tab } from '@contract/keys'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { countFilters, filterBooks, noFilters, sortBooks, type ListSort } from './bookList'

export const listTabs = ['reading', 'read', 'tbr', 'dnf'] as const satisfies Tab[]

/** The books of one shelf, and which of them the reader wants to see in which order. */
export function useShelfList() {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const { locale } = useTranslate()

  const tab = computed<Tab>({
    // The bookcase may stand at one of the reader's own shelves.
    get: () => listTabs.find(key => key === shelf.tab) ?? 'read',
    set: key => { shelf.tab = key },
  })
  const books = computed(() => shelf.tabs[tab.value] ?? [])
  const countOf = (key: Tab) => shelf.counts[key] ?? shelf.tabs[key]?.length

  /** Each tab has its own luck, whichever is on show when the answer comes; before that it has no state. */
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
      // Whoever has left and come back waits for a later answer, or has it.
      if (isNewest()) states[key] = 'failed'
      report(error)
    }
  }
  watch(tab, key => {
    states[key] = key in shelf.tabs ? 'there' : undefined
    void load()
  })
  // Whoever opens the list waits for what stands there now, also when the bookcase has just shown the shelf.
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
