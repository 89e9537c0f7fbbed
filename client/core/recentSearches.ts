/*
 * Reads and writes a list of search texts as JSON in browser storage.
 */
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

const storageKey = 'ruvo.recentSearches'
const maxSearches = 6

export function readRecentSearches(): string[] {
  const stored = readStoredJson<unknown>(storageKey)
  if (!Array.isArray(stored)) return []
  // Filters before slicing, so that invalid entries don't use up the six places.
  return stored.filter((text): text is string => typeof text === 'string').slice(0, maxSearches)
}

export const storeRecentSearches = (texts: string[]) => writeStoredJson(storageKey, texts)
