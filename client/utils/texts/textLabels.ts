import { dynamicKey, type MessageKey } from '@/locales/keys'

/** A text that is translated when it is shown. */
export interface TextLabel {
  key: MessageKey
  /** Values in the text. A value can be another label, which is translated first. */
  params?: Record<string, string | number | null | TextLabel>
  /** Number that selects the plural form. */
  n?: number
}

export type TranslateText = (key: MessageKey, values: Record<string, unknown>, count?: number) => string

/** Whether the current language has a text for a key. */
export type HasText = (key: string) => key is MessageKey

export function translateLabel(translate: TranslateText, { key, params = {}, n }: TextLabel): string {
  const values = Object.entries(params).map(([name, value]) => {
    const isLabel = typeof value === 'object' && value !== null
    return [name, isLabel ? translateSeasonLabel(translate, value) : value]
  })
  return translate(key, Object.fromEntries(values), n)
}

/** Translates a label that may contain a season and its year. */
export function translateSeasonLabel(translate: TranslateText, label: TextLabel): string {
  const { seasonKey, year } = label.params ?? {}
  if (typeof seasonKey !== 'string') return translateLabel(translate, label)
  return translate(label.key, { season: translate(dynamicKey(seasonKey), {}), year })
}
