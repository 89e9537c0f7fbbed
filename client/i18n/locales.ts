// By their paths, not their alias: the build reads this file too, before any alias is known.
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

/** The interface language for a reader's setting (null: follow the device) and the device's languages, best first. */
export function resolveLocale(setting: string | null, deviceLanguages: readonly string[]): Locale {
  if (setting !== null && isSupported(setting)) return setting
  return deviceLocale(deviceLanguages) ?? defaultLocale
}
