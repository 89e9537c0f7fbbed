import type { App } from 'vue'
import { crashMessage } from '@/core/crashLog'
import { isExpectedError, logUnexpectedError } from '@/core/logErrors'
import { useUiStore } from '@/stores/ui'

const repeatAfterMs = 3000

/** Handles uncaught errors: logs them to the console and the crash log, and shows a toast. */
export function handleUncaughtErrors(app: App) {
  const ui = useUiStore()
  let recentMessage: string | null = null

  function reportError(thrown: unknown) {
    const message = crashMessage(thrown)
    // This browser warning is harmless.
    if (message.startsWith('ResizeObserver loop')) return
    // Pages show failed calls themselves, and work without a decoration whose code failed to load.
    if (isExpectedError(thrown)) return

    logUnexpectedError(thrown)
    if (message === recentMessage) return
    recentMessage = message
    setTimeout(() => { if (recentMessage === message) recentMessage = null }, repeatAfterMs)
    ui.toast('errors.crash', 'error', { msg: message.slice(0, 160) })
  }

  const previousHandler = app.config.errorHandler
  app.config.errorHandler = (thrown, instance, info) => {
    reportError(thrown)
    previousHandler?.(thrown, instance, info)
  }
  window.addEventListener('error', event => reportError(event.error ?? event.message))
  window.addEventListener('unhandledrejection', event => reportError(event.reason))
}
