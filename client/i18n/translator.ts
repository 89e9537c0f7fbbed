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

/** The library behind the translator. The app installs it for `<i18n-t>`, which sets elements into a text. */
export const i18n = createI18n({ ...i18nOptions, locale: defaultLocale as string })

type TextValues = Record<string, unknown>

/**
 * The text of a key. A count picks the plural case, and fills `{n}` unless the values hold another form of it. Without
 * one the values' `count` or `n` picks it, also when written out as 1,000.
 */
type Translate = (key: MessageKey, ...rest: [count?: number] | [values: TextValues, count?: number]) => string

interface Translator {
  t: Translate
  /** Whether there is a text under a key that nobody can know beforehand; after it, `t` takes the key. */
  te: (key: string) => key is MessageKey
  locale: ComputedRef<Locale>
}

const t: Translate = (key, values: TextValues | number = {}, count?: number): string => {
  if (typeof values === 'number') return t(key, {}, values)
  // A newer server may send a code that has no words here.
  if (key.startsWith('errors.') && !i18n.global.te(key, defaultLocale)) key = 'errors.unknown'
  // As a text, since the library would rather pick the case by the number in `n` than by the count.
  const n = values.n === undefined ? {} : { n: String(values.n) }
  const text = i18n.global.t(key, { ...isolateValues(values), ...n }, count ?? countOf(values))
  return preventLineBreaks[locale.value]?.(text) ?? text
}

const isolateValues = (values: TextValues): TextValues => Object.fromEntries(
  Object.entries(values).map(([name, value]) => [name, typeof value === 'string' ? isolateBidi(value) : value]))

/** What a language never parts at the end of a line. */
const preventLineBreaks: Partial<Record<Locale, (text: string) => string>> = {
  /** A word of one letter and the next one. */
  pl: text => text.replace(/\S+ /g, word => /^[aiouwz] $/i.test(word) ? `${word.trim()}\u00A0` : word),
  /** A verb and its pronoun, as in "veux-tu". */
  fr: text => text.replace(/-(?=(?:ce|elle|en|il|la|le|moi|toi|tu)\b)/g, '-\u2060'),
}

/** What names no count speaks of several. */
function countOf({ n, count = n }: TextValues): number {
  const number = parseTypedNumber(String(count))
  return Number.isNaN(number) ? 5 : number
}

const locale = computed(() => i18n.global.locale.value as Locale)

const te = (key: string): key is MessageKey => i18n.global.te(key, locale.value)

const loadedLocales = new Set<Locale>()

async function loadLocale(language: Locale) {
  if (loadedLocales.has(language)) return
  // Texts never change once they are here, so Vue needn't watch every single one.
  i18n.global.setLocaleMessage(language, markRaw(await loadMessages(language)))
  loadedLocales.add(language)
}

let requestedLocale: Locale = defaultLocale

/** How long pages wait for the texts of their language. After that they open in the current one, and switch later. */
const maxPageWaitMs = 3000

let pageWaitLimit: Promise<unknown> = Promise.resolve()

let pendingSwitch: Promise<unknown> = Promise.resolve()

/** Switches as soon as all texts of the language are here. Of overlapping calls the latest wins. */
function setLocale(language: Locale): Promise<void> {
  // A retry of the same language doesn't make pages wait again.
  if (language !== requestedLocale) pageWaitLimit = promiseTimeout(maxPageWaitMs)
  requestedLocale = language
  const done = loadLocale(language).then(() => {
    if (requestedLocale === language) i18n.global.locale.value = language
  })
  pendingSwitch = Promise.race([done.catch(() => {}), pageWaitLimit])
  return done
}

/** Resolves when pages may open: after the latest switch has succeeded, failed or taken too long. */
export const waitForLanguage = () => pendingSwitch

/** The translator for code outside components, which may also switch the language. */
export const translator = { t, te, locale, setLocale }

export const useTranslate = (): Translator => translator

/** English stands in for whatever another language lacks, so the app starts with it. */
export const loadFallbackTexts = () => loadLocale(defaultLocale)
