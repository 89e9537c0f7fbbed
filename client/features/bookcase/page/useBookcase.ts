import { storeToRefs } from 'pinia'
import { computed, onMounted, ref, watch } from 'vue'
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
    // Only the list has the shelf "did not finish".
    get: () => shelf.tab === 'dnf' ? 'read' : shelf.tab,
    set: key => { shelf.tab = key },
  })
  /** Number of the visible case. Some numbers may be missing, since cases without books of the period are left out. */
  const caseIndex = ref(0)
  const cases = useShelfCases(tab, period)
  const loads = useShelfLoads(tab)
  const placing = usePlacing(tab, cases, caseIndex)

  const toFirstCase = () => { caseIndex.value = cases.pages.value[0]?.index ?? 0 }
  watch([tab, period, loads.loading], toFirstCase, { immediate: true })
  watch([() => current.value.sort, () => current.value.caseOrder], () => {
    if (!placing.placing.value) toFirstCase()
  })

  const route = useRoute()
  const router = useRouter()
  onMounted(() => {
    const tabInAddress = firstQueryValue(route.query.tab)
    if (!tabInAddress) return
    tab.value = tabInAddress
    void router.replace(route.path)
  })

  /** Fades the books in if they had to be loaded. */
  const fadeIn = ref(false)
  watch(loads.loading, (loading, _before, onCleanup) => {
    if (loading) return
    fadeIn.value = true
    const timer = setTimeout(() => { fadeIn.value = false }, 200)
    onCleanup(() => clearTimeout(timer))
  })

  return { tab, caseIndex, fadeIn, ...cases, ...loads, ...placing }
}
