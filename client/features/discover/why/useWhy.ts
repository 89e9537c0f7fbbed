import { useTimeout } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { Book, Id } from '@contract/records'
import { latestOnly } from '@/core/latest'
import { useDiscoverStore } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'

/** Milliseconds for which the sheet waits for the reasons, so that it can open with its final height. */
const maxWaitMs = 250

/** Reasons for a recommendation. Those from an earlier request are shown until the current ones have loaded. */
export function useWhy(book: () => Book | null) {
  const discover = useDiscoverStore()
  const ui = useUiStore()
  const failed = ref(false)
  const startCall = latestOnly()
  const { ready: hasWaitedLongEnough, start: startWaiting } = useTimeout(maxWaitMs, {
    controls: true, immediate: false,
  })

  const why = computed(() => {
    const recommendedBook = book()
    return recommendedBook ? discover.why[recommendedBook.id] ?? null : null
  })

  async function loadReasons(bookId: Id | undefined) {
    const isNewest = startCall()
    failed.value = false
    if (!bookId) return
    startWaiting()
    try {
      await discover.loadWhy(bookId)
    } catch (error) {
      if (!isNewest()) return
      failed.value = true
      ui.apiError(error)
    }
  }
  watch(() => book()?.id, loadReasons, { immediate: true })

  const isOpen = computed(() => {
    const hasFinalHeight = !!why.value || failed.value
    return !!book() && (hasFinalHeight || hasWaitedLongEnough.value)
  })

  return { why, failed, isOpen }
}
