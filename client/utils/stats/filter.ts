import { isDay } from '@contract/days'
import type { Format, MainGenre, Mood } from '@contract/keys'
import type { Day } from '@contract/records'
import { bookFormats, genreKeys, moodKeys } from '../books/vocabularies'
import { firstQueryValue, buildQuery, splitPathQuery, withQuery, type RouteQuery, type RouteQueryValue } from '../browser/query'

/** Limits the books in the statistics. Unset fields don't apply. */
export interface StatsFilter {
  from?: Day
  to?: Day
  kind?: 'fiction' | 'nonfiction'
  genre?: MainGenre
  mood?: Mood
  formats?: Format[]
}

/** Query keys of the filter, which all statistics pages keep in their URL. */
export const statsFilterKeys = ['from', 'to', 'kind', 'genre', 'mood', 'formats'] as const satisfies (keyof StatsFilter)[]

/** Parses the filter from a query, and ignores invalid values. */
export function parseStatsFilter(query: RouteQuery): StatsFilter {
  const parseKey = <Key extends string>(keys: readonly Key[], value: RouteQueryValue) =>
    keys.find(key => key === firstQueryValue(value))
  const parseDay = (value: RouteQueryValue) => {
    const text = firstQueryValue(value)
    return text && isDay(text) ? text : undefined
  }
  const formatKeys = firstQueryValue(query.formats)?.split(',')
  const formats = bookFormats.filter(format => formatKeys?.includes(format))

  const filter: StatsFilter = {
    from: parseDay(query.from),
    to: parseDay(query.to),
    kind: parseKey(['fiction', 'nonfiction'], query.kind),
    genre: parseKey([...genreKeys, 'other'], query.genre),
    mood: parseKey(moodKeys, query.mood),
    formats: formats.length ? formats : undefined,
  }
  return Object.fromEntries(Object.entries(filter).filter(([, value]) => value !== undefined))
}

export const isEmptyStatsFilter = ({ formats, ...single }: StatsFilter): boolean =>
  !formats?.length && !Object.values(single).some(Boolean)

export function statsFilterQuery({ from, to, kind, genre, mood, formats = [] }: StatsFilter): Record<string, string> {
  const includesAllFormats = formats.length >= bookFormats.length
  return buildQuery({ from, to, kind, genre, mood, formats: includesAllFormats ? undefined : formats.join(',') })
}

/** Returns the query of a statistics page without the filter. */
export function nonFilterQuery(query: RouteQuery): Record<string, string> {
  const isFilterKey = (key: string) => statsFilterKeys.some(known => known === key)
  const otherEntries = Object.entries(query).filter(([key]) => !isFilterKey(key))
  return buildQuery(Object.fromEntries(otherEntries.map(([key, value]) => [key, firstQueryValue(value)])))
}

/** Replaces the filter in the path of a page. */
export function applyStatsFilter(currentPath: string, filter: StatsFilter): string {
  const { path, query } = splitPathQuery(currentPath)
  return withQuery(path, { ...nonFilterQuery(query), ...statsFilterQuery(filter) })
}

/** Returns the path for the back button from a query, or the fallback if it leads out of the statistics. */
export function safeStatsBack(value: RouteQueryValue, fallback = '/stats'): string {
  const back = firstQueryValue(value)
  return back?.startsWith('/stats') ? back : fallback
}
