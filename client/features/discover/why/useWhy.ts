import { useTimeout } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { Book } from '@contract/records'
import { latestOnly } from '@/core/latest'
import { useDiscoverStore } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'

/** Milliseconds for which the sheet waits for the reasons, so that it can open with its final height. */
const timeoutMs = 250

/** Reasons for a recommendation. Those from an earlier request are shown until the current ones have loaded. */
export function useWhy(book: () => Book | null) {
  const discover = useDiscoverStore()
  const ui = useUiStore()
  const failed = ref(false)
  const startCall = latestOnly()
  const { ready: hasWaited, start: wait } = useTimeout(timeoutMs, { controls: true, immediate: false })

  const why = computed(() => {
    const askedBook = book()
    return askedBook ? discover.why[askedBook.id] ?? null : null
  })

  watch(() => book()?.id, async id => {
    const isNewest = startCall()
    failed.value = false
    if (!id) return
    wait()
    try {
      await discover.loadWhy(id)
    } catch (error) {
      if (!isNewest()) return
      failed.value = true
      ui.apiError(error)
    }
  }, { immediate: true })

  const isOpen = computed(() => !!book() && (!!why.value || failed.value || hasWaited.value))

  return { why, failed, isOpen }
}
