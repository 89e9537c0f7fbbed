import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

/** Loads the current shelf. If it was loaded before, its books are shown meanwhile. */
export function useShelfLoads(tab: Readonly<Ref<string>>) {
  const shelf = useShelfStore()
  const ui = useUiStore()

  const failedTabs = ref(new Set<string>())
  const isLoaded = computed(() => tab.value in shelf.tabs)
  const loadFailed = computed(() => !isLoaded.value && failedTabs.value.has(tab.value))
  const loading = computed(() => !isLoaded.value && !loadFailed.value)

  /** Waits for the books of the shelf and other requests. Errors are reported only if there are no books to show. */
  async function requestShelf(otherRequests: Promise<unknown>[], reportError: (error: unknown) => void) {
    const requestedTab = tab.value
    const results = await Promise.allSettled([shelf.loadTab(requestedTab), ...otherRequests])
    const failure = results.find(result => result.status === 'rejected')
    const hasBooks = requestedTab in shelf.tabs
    if (!failure || hasBooks) return
    failedTabs.value.add(requestedTab)
    if (requestedTab === tab.value) reportError(failure.reason)
  }

  function loadShelf(otherRequests: Promise<unknown>[] = []) {
    failedTabs.value.delete(tab.value)
    return requestShelf(otherRequests, ui.apiError)
  }

  function requestSettingsAndShelves(): Promise<unknown>[] {
    const missingSettings = shelf.settings ? [] : [shelf.loadSettings()]
    return [...missingSettings, shelf.loadCustom()]
  }
  const loadAll = () => loadShelf(requestSettingsAndShelves())

  onMounted(() => {
    shelf.initPeriod()
    void loadAll()
  })
  watch(tab, () => loadShelf())
  useAutoRefetch(() => requestShelf(requestSettingsAndShelves(), ui.refreshError))

  return { loading, loadFailed, loadAll }
}
