export { localeList, resolveLocale, supportedLocales, type Locale } from './locales'
export { i18n, loadFallbackTexts, translator, useTranslate } from './translator'
