import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { onlineAgain } from '@/core/api'
import { useUiStore } from './ui'

/** How long pages wait after they have asked anew, in milliseconds: the first time, the second, and ever after. */
const backoffMs = [10_000, 20_000, 30_000] as const
/** A connection that has held for so long was no passing one. */
const stableAfterMs = 30_000

/**
 * Whether pages may ask anew for what they show, since the connection is back. A single call that never gets through
 * takes it away again each time: then they do so ever more patiently. What the reader opens or asks for doesn't wait.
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

  /** Whatever came before, the next return is the first one. */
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
