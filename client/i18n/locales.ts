// Use relative paths, because the build also imports this file, before aliases are configured.
import { deviceLocale } from '../../contract/deviceLocale.ts'
import { locales as supportedLocales, type Locale } from '../../contract/keys.ts'

export { supportedLocales, type Locale }

export const defaultLocale: Locale = 'en'

const nativeNames: Record<Locale, string> = {
  en: 'English',
  nl: 'Nederlands',
  de: 'Deutsch',
  fr: 'Français',
  es: 'Español',
  pt: 'Português',
  pl: 'Polski',
}

export const localeList = supportedLocales.map(code => ({ code, language: code, name: nativeNames[code] }))

const isSupported = (code: string): code is Locale => supportedLocales.some(locale => locale === code)

/** Returns the app's language: the reader's setting or, if it is null, the best match for the device's languages. */
export function resolveLocale(setting: string | null, deviceLanguages: readonly string[]): Locale {
  if (setting !== null && isSupported(setting)) return setting
  return deviceLocale(deviceLanguages) ?? defaultLocale
}
