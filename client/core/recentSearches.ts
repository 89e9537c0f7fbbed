import { readStored, writeStored } from '@/utils/browser/storage'

const key = 'ruvo.recentSearches'
const longest = 6

export function readRecentSearches(): string[] {
  const stored = readStored<unknown>(key)
  if (!Array.isArray(stored)) return []
  return stored.filter((text): text is string => typeof text === 'string').slice(0, longest)
}

export const keepRecentSearches = (texts: string[]) => writeStored(key, texts)
