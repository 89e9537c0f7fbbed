import { dynamicKey, type MessageKey } from '@/locales/keys'

/** A text that is still to be looked up in the reader's language. */
export interface TextLabel {
  key: MessageKey
  /** A value may be a label itself. */
  params?: Record<string, string | number | null | TextLabel>
  /** Picks the plural case. */
  n?: number
}

export type TranslateText = (key: MessageKey, values: Record<string, unknown>, count?: number) => string

/** Whether the reader's language has a text under a key. */
export type HasText = (key: string) => key is MessageKey

export function translateLabel(translate: TranslateText, { key, params = {}, n }: TextLabel): string {
  const values = Object.entries(params).map(([name, value]) =>
    [name, typeof value === 'object' && value ? translateSeasonLabel(translate, value) : value])
  return translate(key, Object.fromEntries(values), n)
}

/** For a label that may name a season and its year. */
export function translateSeasonLabel(translate: TranslateText, label: TextLabel): string {
  const { seasonKey, year } = label.params ?? {}
  if (typeof seasonKey !== 'string') return translateLabel(translate, label)
  return translate(label.key, { season: translate(dynamicKey(seasonKey), {}), year })
}
