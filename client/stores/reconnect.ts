import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { onlineAgain } from '@/core/api'
import { useUiStore } from './ui'

/** Minimum time between refetches after the first, second and any later reconnect in a row. */
const backoffMs = [10_000, 20_000, 30_000] as const
/** A reconnect this long after the last reconnect or refetch resets the backoff. */
const stableAfterMs = 30_000

/**
 * Decides when pages refetch after a reconnect. If a single request keeps failing, each refetch would make the app
 * offline again, so the delays grow. Pages that the reader opens don't wait.
 */
export const useReconnectStore = defineStore('returns', () => {
  const ui = useUiStore()
  const mayRefetch = ref(ui.online)
  let refetchCount = 0
  let lastAt = -Infinity
  let nextRefetchAt = -Infinity

  function allowRefetch() {
    lastAt = performance.now()
    nextRefetchAt = lastAt + (backoffMs[refetchCount++] ?? backoffMs[2])
    mayRefetch.value = true
  }
  const { start, stop } = useTimeoutFn(allowRefetch, () => nextRefetchAt - performance.now(), { immediate: false })

  /** Lets pages refetch without delay after the next reconnect. */
  function resetBackoff() {
    refetchCount = 0
    nextRefetchAt = -Infinity
  }

  watch(() => ui.online, online => {
    stop()
    mayRefetch.value = false
    if (!online) return
    const now = performance.now()
    if (now > lastAt + stableAfterMs) resetBackoff()
    lastAt = now
    if (now < nextRefetchAt) start()
    else allowRefetch()
  }, { flush: 'sync' })

  onlineAgain.on(() => {
    resetBackoff()
    if (!ui.online || mayRefetch.value) return
    stop()
    allowRefetch()
  })

  return { mayRefetch, resetBackoff }
})
