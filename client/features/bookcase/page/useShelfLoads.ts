import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

/** Loads the current shelf. If it was loaded before, its books are shown meanwhile. */
export function useShelfLoads(tab: Readonly<Ref<string>>) {
  const shelf = useShelfStore()
  const ui = useUiStore()

  /** Shelves that failed to load. */
  const failed = ref(new Set<string>())
  const isThere = computed(() => tab.value in shelf.tabs)
  const loadFailed = computed(() => !isThere.value && failed.value.has(tab.value))
  const loading = computed(() => !isThere.value && !loadFailed.value)

  async function tryToLoad(others: Promise<unknown>[], reportError: (fault: unknown) => void) {
    const key = tab.value
    const results = await Promise.allSettled([shelf.loadTab(key), ...others])
    const failure = results.find(({ status }) => status === 'rejected')
    if (!failure || key in shelf.tabs) return
    failed.value.add(key)
    if (key === tab.value) reportError((failure as PromiseRejectedResult).reason)
  }

  function load(others: Promise<unknown>[] = []) {
    failed.value.delete(tab.value)
    return tryToLoad(others, ui.apiError)
  }
  const askForOthers = () => [...(shelf.settings ? [] : [shelf.loadSettings()]), shelf.loadCustom()]
  const loadAll = () => load(askForOthers())

  onMounted(() => {
    shelf.initPeriod()
    void loadAll()
  })
  watch(tab, () => load())
  useAutoRefetch(() => tryToLoad(askForOthers(), ui.refreshError))

  return { loading, loadFailed, loadAll }
}
