import { promiseTimeout } from '@vueuse/core'
import { computed, markRaw, type ComputedRef } from 'vue'
import { createI18n } from 'vue-i18n'
import type { MessageKey } from '@/locales/keys'
import { isolateBidi } from '@/utils/texts/isolateBidi'
import { parseTypedNumber } from '@/utils/texts/numbers'
import { loadMessages } from './catalogs'
import { defaultLocale, type Locale } from './locales'
import { frenchPluralRule, polishPluralRule } from './plural'

export const i18nOptions = {
  legacy: false,
  fallbackLocale: defaultLocale,
  missingWarn: false,
  fallbackWarn: false,
  pluralRules: { pl: polishPluralRule, fr: frenchPluralRule },
} as const

/** The library behind the translator. The app installs it for `<i18n-t>`, which inserts elements into a text. */
export const i18n = createI18n({ ...i18nOptions, locale: defaultLocale as string })

type TextValues = Record<string, unknown>

/**
 * Returns the text of a key. `count` selects the plural case, and replaces `{n}` if `values` has no `n`. If `count` is
 * omitted, the case depends on `values.count` or `values.n`, which may be formatted, such as "1,000".
 */
type Translate = (key: MessageKey, ...rest: [count?: number] | [values: TextValues, count?: number]) => string

interface Translator {
  t: Translate
  /** Whether a key that is built at runtime has a text. It also narrows the type, so that `t` accepts the key. */
  te: (key: string) => key is MessageKey
  locale: ComputedRef<Locale>
}

const t: Translate = (key, values: TextValues | number = {}, count?: number): string => {
  if (typeof values === 'number') return t(key, {}, values)
  // A newer server may send an error code that this version doesn't know.
  if (key.startsWith('errors.') && !i18n.global.te(key, defaultLocale)) key = 'errors.unknown'
  // Pass `n` as a string, because a number would override the count when the library selects the plural case.
  const n = values.n === undefined ? {} : { n: String(values.n) }
  const text = i18n.global.t(key, { ...isolateValues(values), ...n }, count ?? countOf(values))
  return preventLineBreaks[locale.value]?.(text) ?? text
}

const isolateValues = (values: TextValues): TextValues => Object.fromEntries(
  Object.entries(values).map(([name, value]) => [name, typeof value === 'string' ? isolateBidi(value) : value]))

/** Replaces characters so that lines don't break where the language forbids it. */
const preventLineBreaks: Partial<Record<Locale, (text: string) => string>> = {
  /** Keeps words of one letter on the same line as the next word. */
  pl: text => text.replace(/\S+ /g, word => /^[aiouwz] $/i.test(word) ? `${word.trim()}\u00A0` : word),
  /** Keeps a verb and its pronoun together, as in "veux-tu". */
  fr: text => text.replace(/-(?=(?:ce|elle|en|il|la|le|moi|toi|tu)\b)/g, '-\u2060'),
}

/** Returns the count in the values. If there is none, returns a number that needs the plural. */
function countOf({ n, count = n }: TextValues): number {
  const number = parseTypedNumber(String(count))
  return Number.isNaN(number) ? 5 : number
}

const locale = computed(() => i18n.global.locale.value as Locale)

const te = (key: string): key is MessageKey => i18n.global.te(key, locale.value)

const loadedLocales = new Set<Locale>()

async function loadLocale(language: Locale) {
  if (loadedLocales.has(language)) return
  // Loaded texts never change, so don't make them reactive.
  i18n.global.setLocaleMessage(language, markRaw(await loadMessages(language)))
  loadedLocales.add(language)
}

let requestedLocale: Locale = defaultLocale

/** How long pages wait for the texts of their language. After that they open in the current one, and switch later. */
const maxPageWaitMs = 3000

let pageWaitTimeout: Promise<unknown> = Promise.resolve()

/** Resolves when the latest switch has succeeded, failed or timed out. */
let pagesMayOpen: Promise<unknown> = Promise.resolve()

/** Switches the language when all its texts have loaded. The latest of overlapping calls wins. */
function setLocale(language: Locale): Promise<void> {
  // A retry of the same language doesn't make pages wait again.
  const isRetry = language === requestedLocale
  if (!isRetry) pageWaitTimeout = promiseTimeout(maxPageWaitMs)
  requestedLocale = language
  const switching = loadLocale(language).then(() => {
    if (requestedLocale === language) i18n.global.locale.value = language
  })
  pagesMayOpen = Promise.race([switching.catch(() => {}), pageWaitTimeout])
  return switching
}

export const waitForLanguage = () => pagesMayOpen

/** The translator for code outside components, which may also switch the language. */
export const translator = { t, te, locale, setLocale }

export const useTranslate = (): Translator => translator

/** Loads English, which the app uses for texts that are missing in another language. */
export const loadFallbackTexts = () => loadLocale(defaultLocale)
