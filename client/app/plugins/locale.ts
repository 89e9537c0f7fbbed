import { ref, watch } from 'vue'
import { waitForLanguage, loadFallbackTexts, resolveLocale, translator } from '@/i18n'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { retryWhenOnline } from './retryWhenOnline'

/** Nothing can be said before there are texts. */
export async function locale() {
  await loadFallbackTexts()
  const auth = useAuthStore()
  localePlugin(() => auth.settings?.locale)
  // Whoever has just signed in comes to a page in their own language.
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
    // Not this call's own language: another may have been chosen, and got lost, while it was on its way.
    hasFailed.value = locale.value !== targetLocale()
  }
  // Asked even when the language is current already: that calls off a switch still under way.
  watch(localeSetting, updateLocale, { immediate: true })
  retryWhenOnline(() => hasFailed.value, updateLocale)
}
