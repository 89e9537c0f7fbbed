/*
 * Loads the data of a path that may change, and reloads when it does. Each load takes a check from
 * `startCall`, which turns false once another load starts, so a slow response can't overwrite
 * newer data. A reload shows cached data first, while an automatic refetch keeps the data on
 * screen.
 */
import { onScopeDispose, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { ApiError } from '@/core/api'
import type { RequestPath } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useStatsStore } from '@/stores/stats'
import { useUiStore } from '@/stores/ui'

/** Loads statistics. Cached data is shown until the response arrives. */
export function useStatsLoader<Data>(requestPath: MaybeRefOrGetter<RequestPath<Data> | null>) {
  const stats = useStatsStore()
  const ui = useUiStore()
  const data = shallowRef<Data | null>(null)
  const error = ref<'notFound' | 'failed' | null>(null)
  const startCall = latestOnly()
  const force = true

  async function loadFresh(path: RequestPath<Data>, isNewest: () => boolean) {
    const response = await stats.get(path, force)
    if (isNewest()) data.value = response
  }

  async function reload(showError = ui.apiError) {
    const path = toValue(requestPath)
    // A null path means there is nothing to load, and leaves the data and error as they are.
    if (!path) return
    const isNewest = startCall()
    error.value = null
    data.value = stats.cached(path)
    try {
      await loadFresh(path, isNewest)
    } catch (requestError) {
      // An outdated failure must not clear the data of the newer call.
      if (!isNewest()) return
      data.value = null
      const isNotFound = requestError instanceof ApiError && requestError.status === 404
      error.value = isNotFound ? 'notFound' : 'failed'
      // A missing record is only reported through `error`, so that the page can show it.
      if (!isNotFound) showError(requestError)
    }
  }
  // The arrow function is needed: passed directly, `reload` would receive the new path as
  // `showError`.
  watch(() => toValue(requestPath), () => reload(), { immediate: true })
  useAutoRefetch(async () => {
    const path = toValue(requestPath)
    if (path && data.value) await loadFresh(path, startCall())
    else await reload(ui.reportErrorQuietly)
  })
  // Starting another call makes pending ones outdated, so that their errors aren't shown after the page was left.
  const ignorePendingCalls = startCall
  onScopeDispose(ignorePendingCalls)

  return { data, error, reload }
}
