import { ref, watch } from 'vue'
import { waitForLanguage, loadFallbackTexts, resolveLocale, translator } from '@/i18n'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { retryWhenOnline } from './retryWhenOnline'

/** Loads the texts before the app starts, and keeps the app in the reader's language. */
export async function applyLocale() {
  await loadFallbackTexts()
  const auth = useAuthStore()
  localePlugin(() => auth.settings?.locale)
  // After signing in, open the next page in the reader's language.
  router.beforeResolve(async () => { await waitForLanguage() })
}

/** Shows the app in the language that the reader has set, or else in the one that the device prefers. */
export function localePlugin(localeSetting: () => string | null | undefined) {
  const { locale, setLocale } = translator

  watch(locale, code => { document.documentElement.lang = code }, { immediate: true, flush: 'sync' })

  const targetLocale = () => resolveLocale(localeSetting() ?? null, navigator.languages)
  const hasFailed = ref(false)
  const updateLocale = async () => {
    await setLocale(targetLocale()).catch(() => {})
    // Compare with the current target, because it may have changed while this language was loading.
    hasFailed.value = locale.value !== targetLocale()
  }
  // Set the language even if it is the current one, since that cancels a pending switch.
  watch(localeSetting, updateLocale, { immediate: true })
  retryWhenOnline(() => hasFailed.value, updateLocale)
}
