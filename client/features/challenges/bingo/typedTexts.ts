import type { Id } from '@contract/records'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

/**
 * Texts typed for a custom card that hasn't been created yet, by square. They are stored on the device because phones
 * may close an app in the background. They don't belong to a card, since another device may replace it meanwhile.
 */
type TypedTexts = Partial<Record<number, string>>

const storageKey = (readerId: Id) => `ruvo.unsentBingo.${readerId}`

export const findTypedTexts = (readerId: Id): TypedTexts => readStoredJson(storageKey(readerId)) ?? {}
export const storeTypedText = (readerId: Id, square: number, text: string) =>
  writeStoredJson(storageKey(readerId), { ...findTypedTexts(readerId), [square]: text })
export const removeTypedTexts = (readerId: Id) => writeStoredJson(storageKey(readerId), null)
