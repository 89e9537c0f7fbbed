import { watch } from 'vue'
import { resolveLocale, translator } from '@/i18n'

/** Shows the app in the language that the reader has set, or else in the one that the device prefers. */
export function localePlugin(localeSetting: () => string | null | undefined) {
  const { locale, setLocale } = translator

  watch(locale, code => { document.documentElement.lang = code }, { immediate: true, flush: 'sync' })

  // Asked even when the language is current already: that calls off a switch still under way.
  watch(localeSetting, setting => {
    void setLocale(resolveLocale(setting ?? null, navigator.languages))
  }, { immediate: true })
}
