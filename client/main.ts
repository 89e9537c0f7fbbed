import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from '@/app/App.vue'
import { appError } from '@/app/appError'
import { installStartPlugins } from '@/app/plugins'
import { waitForStyles } from '@/app/waitForStyles'
import { isChunkLoadError } from '@/core/chunkLoadError'
import '@/app/styles'
import { i18n, waitForLanguage } from '@/i18n'
import { router } from '@/router'

if (import.meta.env.DEV) {
  const { workbenchRoutes } = await import('@/workbench/routes')
  workbenchRoutes.forEach(route => router.addRoute(route))
}

await waitForStyles()
const app = createApp(App).use(createPinia()).use(i18n)
await installStartPlugins(app).catch((error: Error) => {
  // Without its texts, the app can't show an error. Let the start page handle the failed script.
  if (isChunkLoadError(error)) {
    document.querySelector('script[type="module"]')?.dispatchEvent(new Event('error'))
    return new Promise(() => {})
  }
  console.error('[ruvo]', error)
  appError.value = { message: error.message }
})
app.use(router)
// The launch layer stays until there is a page beneath it, in the reader's language.
if (!appError.value) await router.isReady().catch(() => {})
await waitForLanguage()
app.mount('#app')
