import { defineStore } from 'pinia'
import { ref } from 'vue'
import { ApiError, isNetworkError } from '@/core/api'
import { isChunkLoadError } from '@/core/chunkLoadError'
import { logUnexpectedError } from '@/core/logErrors'
import { dynamicKey, type MessageKey } from '@/i18n'
import { readerChanged } from './events'

export type ToastKind = 'error' | 'info'

export interface ToastAction {
  key: MessageKey
  run: () => void
}

export interface Toast {
  id: number
  key: MessageKey
  kind: ToastKind
  params?: Record<string, unknown>
  action?: ToastAction
}

/** Toasts with an action, such as undo, are never merged, because each has its own action. */
const isSameMessage = ({ key, params, action }: Toast, other: Pick<Toast, 'key' | 'params'>) =>
  !action && key === other.key && JSON.stringify(params) === JSON.stringify(other.params)

const toastMs = 4000
const toastWithActionMs = 5000

export const useUiStore = defineStore('ui', () => {
  const toasts = ref<Toast[]>([])
  const online = ref(typeof navigator === 'undefined' || navigator.onLine !== false)
  let lastId = 0
  const timers = new Map<number, ReturnType<typeof setTimeout>>()

  /** Shows a toast. If the same one is already visible, it stays longer instead. */
  function toast(key: MessageKey, kind: ToastKind = 'error', params?: Toast['params'], action?: ToastAction) {
    const existing = action ? undefined : toasts.value.find(other => isSameMessage(other, { key, params }))
    const id = existing?.id ?? ++lastId
    if (!existing) toasts.value.push({ id, key, kind, params, action })
    clearTimeout(timers.get(id))
    timers.set(id, setTimeout(() => dismiss(id), action ? toastWithActionMs : toastMs))
  }

  /** Shows a toast for a failed call, and logs faults in the app. */
  function apiError(error: unknown) {
    logUnexpectedError(error)
    if (isNetworkError(error)) online.value = false
    // A chunk that failed to load is reported as offline, like a page that fails to open.
    const code = isChunkLoadError(error) ? 'offline' : error instanceof ApiError ? error.code : 'unknown'
    toast(dynamicKey(`errors.${code}`))
  }

  /** Handles failed background refetches without a toast, since the old data stays visible and is refetched again. */
  function reportErrorQuietly(error: unknown) {
    logUnexpectedError(error)
    if (isNetworkError(error)) online.value = false
  }

  function dismiss(id: number) {
    timers.delete(id)
    toasts.value = toasts.value.filter(entry => entry.id !== id)
  }

  readerChanged.on(() => { toasts.value = [] })

  return { toasts, online, toast, apiError, reportErrorQuietly, dismiss }
})
