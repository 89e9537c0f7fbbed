import { ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { ApiError } from '@/core/api'
import { latestCall } from '@/core/latest'
import { useStatsStore } from '@/stores/stats'
import { useUiStore } from '@/stores/ui'

/** The statistics under a path: those known at once, fresh ones as soon as they are here. */
export function useStatsLoader<Answer>(path: MaybeRefOrGetter<string | null | undefined>) {
  const stats = useStatsStore()
  const ui = useUiStore()
  const data = shallowRef<Answer | null>(null)
  const error = ref<'notFound' | 'failed' | null>(null)
  const takeTurn = latestCall()

  async function reload() {
    const wanted = toValue(path)
    if (!wanted) return
    const isNewest = takeTurn()
    error.value = null
    data.value = stats.cached<Answer>(wanted)
    try {
      const answer = await stats.get<Answer>(wanted, true)
      if (isNewest()) data.value = answer
    } catch (fault) {
      if (!isNewest()) return
      data.value = null
      error.value = fault instanceof ApiError && fault.status === 404 ? 'notFound' : 'failed'
      if (error.value === 'failed') ui.apiError(fault)
    }
  }
  watch(() => toValue(path), reload, { immediate: true })

  return { data, error, reload }
}
