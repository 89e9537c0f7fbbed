import type { AuthorRef } from '@contract/records'
import series from '../books/starter/series.json' with { type: 'json' }
import widelyRead from '../books/starter/widelyRead.json' with { type: 'json' }

/** The place of a book in a series that is read in order. */
export interface Volume {
  /** The title of the first one. */
  series: string
  number: number
}

const keyOf = (author: string, title: string) => `${title} / ${author}`

const volumes = new Map<string, Volume>()
for (const [author, all] of Object.entries(series)) {
  for (const titles of all) {
    const [series = ''] = titles
    titles.forEach((title, index) => volumes.set(keyOf(author, title), { series, number: index + 1 }))
  }
}

const known = new Set(Object.entries(widelyRead).flatMap(([author, titles]) =>
  titles.map(title => keyOf(author, title))))

export const widelyReadTitles = Object.values(widelyRead).flat()

export interface CuratedFacts {
  volume: Volume | null
  /** Whether most people have at least heard of it, however few have it here. */
  isWidelyRead: boolean
}

export function curatedFacts(title: string, authors: readonly AuthorRef[]): CuratedFacts {
  const keys = authors.map(({ name }) => keyOf(name, title))
  return {
    volume: keys.map(key => volumes.get(key)).find(Boolean) ?? null,
    isWidelyRead: keys.some(key => known.has(key)),
  }
}
