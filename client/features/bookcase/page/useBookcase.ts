import { storeToRefs } from 'pinia'
import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useShelfStore } from '@/stores/bookcase'
import { firstQueryValue } from '@/utils/browser/query'
import { usePlacing } from './usePlacing'
import { useShelfCases } from './useShelfCases'
import { useShelfLoads } from './useShelfLoads'

/** State of the bookcase: the current shelf and case with their books. */
export function useBookcase() {
  const shelf = useShelfStore()
  const { current, period } = storeToRefs(shelf)

  const tab = computed({
    get: () => {
      const isOnlyInList = shelf.tab === 'dnf'
      return isOnlyInList ? 'read' : shelf.tab
    },
    set: key => { shelf.tab = key },
  })
  /** Index of the visible case. Indexes can have gaps, since cases without books of the period are left out. */
  const caseIndex = ref(0)
  const shelfCases = useShelfCases(tab, period)
  const shelfLoads = useShelfLoads(tab)
  const moves = usePlacing(tab, shelfCases, caseIndex)

  const showFirstCase = () => { caseIndex.value = shelfCases.pages.value[0]?.index ?? 0 }
  watch([tab, period, shelfLoads.loading], showFirstCase, { immediate: true })
  watch([() => current.value.sort, () => current.value.caseOrder], () => {
    // The first move of a book also changes the sorting, but its case stays visible.
    if (!moves.placing.value) showFirstCase()
  })
  useTabInAddress(tab)
  const fadeIn = useFadeIn(shelfLoads.loading)

  return { tab, caseIndex, fadeIn, ...shelfCases, ...shelfLoads, ...moves }
}

/** Opens the shelf that the address names, and removes it from the address. */
function useTabInAddress(tab: Ref<string>) {
  const route = useRoute()
  const router = useRouter()
  onMounted(() => {
    const tabInAddress = firstQueryValue(route.query.tab)
    if (!tabInAddress) return
    tab.value = tabInAddress
    void router.replace(route.path)
  })
}

/** Whether the books are fading in, which takes a moment after they have loaded. */
function useFadeIn(loading: Readonly<Ref<boolean>>) {
  const fadeInMs = 200
  const fadeIn = ref(false)
  watch(loading, (isLoading, _before, onCleanup) => {
    if (isLoading) return
    fadeIn.value = true
    const timer = setTimeout(() => { fadeIn.value = false }, fadeInMs)
    onCleanup(() => clearTimeout(timer))
  })
  return fadeIn
}
