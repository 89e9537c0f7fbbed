import type { App } from 'vue'
import { crashMessage, logCrash } from '@/app/crashLog'
import { isMissingCode } from '@/app/missingCode'
import { useUiStore } from '@/stores/ui'

const quietTime = 3000

/** Catches what nobody else has: a line in the console, an entry in the crash log, and a word to the reader. */
export function errors(app: App) {
  const ui = useUiStore()
  let lastShown: string | null = null

  function capture(thrown: unknown) {
    const message = crashMessage(thrown)
    // Failed calls carry a code, and the screens report them themselves. The observer's complaint is harmless.
    if (typeof thrown === 'object' && thrown !== null && 'code' in thrown) return
    if (message.startsWith('ResizeObserver loop')) return
    // Pages that can't be fetched are reported already, and without its snow a page is still whole.
    if (isMissingCode(thrown)) return

    console.error('[ruvo]', thrown)
    logCrash(thrown)

    if (message === lastShown) return
    lastShown = message
    setTimeout(() => { if (lastShown === message) lastShown = null }, quietTime)
    ui.toast('errors.crash', 'error', { msg: message.slice(0, 160) })
  }

  const previous = app.config.errorHandler
  app.config.errorHandler = (thrown, instance, info) => {
    capture(thrown)
    previous?.(thrown, instance, info)
  }
  window.addEventListener('error', event => capture(event.error ?? event.message))
  window.addEventListener('unhandledrejection', event => capture(event.reason))
}
