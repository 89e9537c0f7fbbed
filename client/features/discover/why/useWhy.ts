import { useTimeout } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { Book } from '@contract/records'
import { latestOnly } from '@/core/latest'
import { useDiscoverStore } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'

/** So long, in milliseconds, a sheet waits for its reasons, to open as high as it will stay. */
const timeoutMs = 250

/** Why a book is recommended: what is known at once, and what is true now as soon as it is here. */
export function useWhy(book: () => Book | null) {
  const discover = useDiscoverStore()
  const ui = useUiStore()
  const failed = ref(false)
  const startCall = latestOnly()
  const { ready: hasWaited, start: wait } = useTimeout(timeoutMs, { controls: true, immediate: false })

  const why = computed(() => {
    const asked = book()
    return asked ? discover.why[asked.id] ?? null : null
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
