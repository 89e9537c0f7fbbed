export { dynamicKey, type MessageKey } from '@/locales/keys'
export { localeList, resolveLocale, supportedLocales, type Locale } from './locales'
export { i18n, waitForLanguage, loadFallbackTexts, translator, useTranslate } from './translator'
