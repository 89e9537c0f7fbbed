import { computed, ref, watch } from 'vue'
import type { Book } from '@contract/records'
import { latestCall } from '@/core/latest'
import { useDiscoverStore } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'

/** Why a book is recommended: what is known at once, and what is true now as soon as it is here. */
export function useWhy(book: () => Book | null) {
  const discover = useDiscoverStore()
  const ui = useUiStore()
  const failed = ref(false)
  const takeTurn = latestCall()

  const why = computed(() => {
    const asked = book()
    return asked ? discover.why[asked.id] ?? null : null
  })

  watch(() => book()?.id, async id => {
    const isNewest = takeTurn()
    failed.value = false
    if (!id) return
    try {
      await discover.loadWhy(id)
    } catch (error) {
      if (!isNewest()) return
      failed.value = true
      ui.apiError(error)
    }
  }, { immediate: true })

  return { why, failed }
}
