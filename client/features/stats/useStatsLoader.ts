import { onScopeDispose, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { ApiError } from '@/core/api'
import type { RequestPath } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useStatsStore } from '@/stores/stats'
import { useUiStore } from '@/stores/ui'

/** Answer to a request. Cached data is shown until the server answers. */
export function useStatsLoader<Answer>(question: MaybeRefOrGetter<RequestPath<Answer> | null>) {
  const stats = useStatsStore()
  const ui = useUiStore()
  const data = shallowRef<Answer | null>(null)
  const error = ref<'notFound' | 'failed' | null>(null)
  const startCall = latestOnly()

  async function reload(report = ui.apiError) {
    const path = toValue(question)
    if (!path) return
    const isNewest = startCall()
    error.value = null
    data.value = stats.cached(path)
    try {
      const answer = await stats.get(path, true)
      if (isNewest()) data.value = answer
    } catch (fault) {
      if (!isNewest()) return
      data.value = null
      error.value = fault instanceof ApiError && fault.status === 404 ? 'notFound' : 'failed'
      if (error.value === 'failed') report(fault)
    }
  }
  watch(() => toValue(question), () => reload(), { immediate: true })
  useAutoRefetch(async () => {
    const path = toValue(question)
    if (!path || !data.value) return reload(ui.refreshError)
    const isNewest = startCall()
    const answer = await stats.get(path, true)
    if (isNewest()) data.value = answer
  })
  // Ignore errors after the page was left.
  onScopeDispose(startCall)

  return { data, error, reload }
}
