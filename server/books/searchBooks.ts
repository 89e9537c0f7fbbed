import { isValidIsbn } from '@contract/isbn'
import type { Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { localeOf } from '../account/locale'
import type { JsonText } from '../db'
import type { Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { refundCalls } from '../http/limits'
import { hasOutage, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from './outsideCatalogue/client'
import { lookUpCovers } from './outsideCatalogue/lookUp'
import { fetchCovers, toCatalogueQuery, searchOutside } from './outsideCatalogue/searchOutside'
import { findWorks, filterWorks, noMatches, searchResponse, findSeriesName, type CatalogueMatches } from './ownCatalogue'
import { searchKeys } from './recognise'
import { cancelPendingSearch, survivesDebounce } from './searchDebounce'
import { withoutLeadingFillers } from './spellingVariants'

/**
 * The search of the own catalogue. When nothing there is surely meant, the outside one is asked as well, unless the
 * caller can do that by itself (`defer`).
 */
export async function search(
  context: CatalogueContext, reader: Reader, query: SearchQuery & { defer: boolean },
): Promise<JsonText<SearchResponse>> {
  cancelPendingSearch(reader.sessionId)
  const matches = await findWorks(context.db, reader.id, query)
  lookUpCovers(context, matches.ids)
  const canSearchOutside = query.q !== '' && isCatalogueConfigured(context)
  if (query.defer) {
    const pending = canSearchOutside && matches.ids.length < query.limit
    return searchResponse(context.db, reader.id, query.q, matches, pending)
  }
  if (canSearchOutside && !matches.areExact) {
    const isLatestSearch = isValidIsbn(query.q) || await survivesDebounce(reader.sessionId)
    if (isLatestSearch) return searchOutsideToo(context, reader, query, matches)
  }
  return searchResponse(context.db, reader.id, query.q, matches, false)
}

/** The second pass of a search, for callers that have shown what the own catalogue knows. */
export async function searchRemote(context: CatalogueContext, reader: Reader, query: SearchQuery) {
  const { db } = context
  if (!query.q || !isCatalogueConfigured(context)) return searchResponse(db, reader.id, query.q, noMatches, false)
  // While the outside catalogue is away, that is known at once.
  if (await hasOutage(db) || await survivesDebounce(reader.sessionId)) {
    const [key = '', name = ''] = await searchKeys(db, [query.q, withoutLeadingFillers(query.q)])
    return searchOutsideToo(context, reader, query, { ...noMatches, series: await findSeriesName(db, key, name) })
  }
  await refundCalls(context, 'remoteSearch', reader.id)
  return searchResponse(db, reader.id, query.q, noMatches, false)
}

const timeoutMs = 5000

/** What could not be looked for, by session. Whoever asks for the same text once more wants it tried again. */
const failedSearches = new Map<Id, string>()

/** Asks the outside catalogue. What it finds joins the own one, so that every other call works with it. */
async function searchOutsideToo(
  context: CatalogueContext, reader: Reader, query: SearchQuery, ownMatches: CatalogueMatches,
) {
  const { db } = context
  const startedAt = performance.now()
  const ignoresOutage = failedSearches.get(reader.sessionId) === query.q
  try {
    const { ids, covers } = await searchOutside(
      { ...context, isAwaited: true, ignoresOutage },
      toCatalogueQuery(query.q), query.limit, await localeOf(db, reader.id))
    // Others may try theirs again until it counts as back.
    if (ignoresOutage) failedSearches.delete(reader.sessionId)
    else failedSearches.clear()
    await fetchCovers(context, covers, timeoutMs - (performance.now() - startedAt))
    // Whose number it is, the outside catalogue knows better than a reader who has typed it. Now the own one does, too.
    const ownIds = isValidIsbn(query.q) ? (await findWorks(db, reader.id, query)).ids : ownMatches.ids
    const allIds = [...new Set([...ownIds, ...await filterWorks(db, ids, query)])].slice(0, query.limit)
    const { suggestion } = allIds.length ? noMatches : await findWorks(db, reader.id, query)
    return await searchResponse(db, reader.id, query.q, { ...ownMatches, ids: allIds, suggestion }, false)
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    failedSearches.set(reader.sessionId, query.q)
    if (ownMatches.ids.length) return searchResponse(db, reader.id, query.q, ownMatches, false)
    throw new ApiError('provider_unavailable')
  }
}
