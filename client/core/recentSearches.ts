import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

const key = 'ruvo.recentSearches'
const longest = 6

export function readRecentSearches(): string[] {
  const stored = readStoredJson<unknown>(key)
  if (!Array.isArray(stored)) return []
  return stored.filter((text): text is string => typeof text === 'string').slice(0, longest)
}

export const storeRecentSearches = (texts: string[]) => writeStoredJson(key, texts)
