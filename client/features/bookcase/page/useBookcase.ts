import { storeToRefs } from 'pinia'
import { computed, onMounted, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useShelfStore } from '@/stores/bookcase'
import { firstQueryValue } from '@/utils/browser/query'
import { usePlacing } from './usePlacing'
import { useShelfCases } from './useShelfCases'
import { useShelfLoads } from './useShelfLoads'

/** Which shelf and which of its cases the reader looks at, and what stands there. */
export function useBookcase() {
  const shelf = useShelfStore()
  const { current, period } = storeToRefs(shelf)

  const tab = computed({
    // The list of books has a shelf more.
    get: () => shelf.tab === 'dnf' ? 'read' : shelf.tab,
    set: key => { shelf.tab = key },
  })
  /** The number of the case on show. Cases without a book of the period are left out, so that some may be missing. */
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
    const asked = firstQueryValue(route.query.tab)
    if (!asked) return
    tab.value = asked
    void router.replace(route.path)
  })

  /** The books come in softly when they had to be waited for. */
  const fadeIn = ref(false)
  watch(loads.loading, (loading, _before, onCleanup) => {
    if (loading) return
    fadeIn.value = true
    const timer = setTimeout(() => { fadeIn.value = false }, 200)
    onCleanup(() => clearTimeout(timer))
  })

  return { tab, caseIndex, fadeIn, ...cases, ...loads, ...placing }
}
