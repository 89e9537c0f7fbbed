import type { AuthorRef } from '@contract/records'
import series from '../books/starter/series.json' with { type: 'json' }
import widelyRead from '../books/starter/widelyRead.json' with { type: 'json' }

/** The position of a book in a series that should be read in order. */
export interface Volume {
  /** The title of the first volume, which identifies the series. */
  series: string
  number: number
}

const bookKey = (author: string, title: string) => `${title} / ${author}`

const volumes = new Map<string, Volume>()
for (const [author, authorSeries] of Object.entries(series)) {
  for (const titles of authorSeries) {
    const [firstTitle = ''] = titles
    titles.forEach((title, index) => volumes.set(bookKey(author, title), { series: firstTitle, number: index + 1 }))
  }
}

const widelyReadKeys = new Set(Object.entries(widelyRead).flatMap(([author, titles]) =>
  titles.map(title => bookKey(author, title))))

export const widelyReadTitles = Object.values(widelyRead).flat()

export interface CuratedFacts {
  volume: Volume | null
  /** Whether most people have heard of the book, even if few readers here own it. */
  isWidelyRead: boolean
}

export function findCuratedFacts(title: string, authors: readonly AuthorRef[]): CuratedFacts {
  const keys = authors.map(({ name }) => bookKey(name, title))
  return {
    volume: keys.map(key => volumes.get(key)).find(Boolean) ?? null,
    isWidelyRead: keys.some(key => widelyReadKeys.has(key)),
  }
}
