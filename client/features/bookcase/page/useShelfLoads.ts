/*
 * Fetches the books of the current shelf: together with settings and custom shelves on mount, in
 * loadAll and on automatic refetches, but alone when the tab changes. A tab is loaded once its key
 * is in the store. Until then it counts as loading, unless an earlier attempt put it in
 * failedTabs.
 */
import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

/** Loads the current shelf. If it was loaded before, its books are shown meanwhile. */
export function useShelfLoads(tab: Readonly<Ref<string>>) {
  const shelf = useShelfStore()
  const ui = useUiStore()

  const failedTabs = ref(new Set<string>())
  const isTabLoaded = (key: string) => key in shelf.tabs
  const isLoaded = computed(() => isTabLoaded(tab.value))
  const loadFailed = computed(() => !isLoaded.value && failedTabs.value.has(tab.value))
  const loading = computed(() => !isLoaded.value && !loadFailed.value)

  /** Loads the books, and waits for other requests. Errors are reported only if the books have never been loaded. */
  async function loadBooksAlongside(otherRequests: Promise<unknown>[], reportError: (error: unknown) => void) {
    const requestedTab = tab.value
    // Books come first in the list, so if several requests fail, theirs is the failure that gets
    // reported.
    const results = await Promise.allSettled([shelf.loadTab(requestedTab), ...otherRequests])
    const failure = results.find(result => result.status === 'rejected')
    const canShowBooks = isTabLoaded(requestedTab)
    if (!failure || canShowBooks) return
    failedTabs.value.add(requestedTab)
    // The tab may have changed during the requests. The failure stays noted for the requested one,
    // but isn't reported.
    if (requestedTab === tab.value) reportError(failure.reason)
  }

  function clearFailureAndLoadBooks(otherRequests: Promise<unknown>[] = []) {
    // Without this, a retry would keep loadFailed true and loading false until the books arrive.
    failedTabs.value.delete(tab.value)
    return loadBooksAlongside(otherRequests, ui.apiError)
  }

  function loadSettingsAndCustomShelves(): Promise<unknown>[] {
    const missingSettings = shelf.settings ? [] : [shelf.loadSettings()]
    return [...missingSettings, shelf.loadCustom()]
  }
  const loadAll = () => clearFailureAndLoadBooks(loadSettingsAndCustomShelves())

  onMounted(() => {
    shelf.initPeriod()
    void loadAll()
  })
  watch(tab, () => clearFailureAndLoadBooks())
  useAutoRefetch(() => loadBooksAlongside(loadSettingsAndCustomShelves(), ui.reportErrorQuietly))

  return { loading, loadFailed, loadAll }
}
