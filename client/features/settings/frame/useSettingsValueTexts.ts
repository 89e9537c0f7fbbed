/*
 * Derives short texts from two shared sources: the settings summary, which other settings
 * composables update after loading or saving, and the signed-in reader's settings. Summary values
 * have a state for "not loaded" and then give undefined, while language and display fall back to
 * defaults and so have a text at once.
 */
import { computed } from 'vue'
import { resolveLocale, useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { settingsSummary } from '@/stores/settingsSummary'

/** Current values for the rows of the settings list. Values that aren't loaded yet are undefined. */
export function useSettingsValueTexts() {
  const { t } = useTranslate()
  const auth = useAuthStore()

  const notifications = computed(() => {
    const { notifCount } = settingsSummary
    // Null and 0 must stay apart: null gives undefined, 0 gives the text for "off", and 3 gives
    // the text with n = 3.
    if (notifCount === null) return undefined
    return notifCount ? t('settings.notificationsOn', { n: notifCount }) : t('settings.off')
  })
  // Without a stored locale, null is passed and the browser's languages are there to choose from.
  const language = computed(() =>
    t(`language.native.${resolveLocale(auth.settings?.locale ?? null, navigator.languages)}`))
  const themeName = computed(() => t(`kast.longNames.${auth.settings?.theme ?? 'basis'}`))
  const display = computed(() => t('settings.displayValue', {
    appearance: t(`settings.appearance.${auth.settings?.appearance ?? 'light'}`),
    theme: themeName.value,
  }))
  const privacy = computed(() => {
    const { shelvesLevel } = settingsSummary
    return shelvesLevel ? t('privacy.shelvesValue', { who: t(`settingsExtra.who.${shelvesLevel}`) }) : undefined
  })
  const warnings = computed(() => {
    const { warnDisplay } = settingsSummary
    return warnDisplay ? t(`warnPrefs.${warnDisplay}`) : undefined
  })

  return { notifications, language, display, privacy, warnings }
}
