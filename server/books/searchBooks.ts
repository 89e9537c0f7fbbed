import { isValidIsbn } from '@contract/isbn'
import type { Id } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import type { Db } from '../db'
import type { Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { refundCalls } from '../http/limits'
import {
  clearOutage, hasOutage, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext,
} from './outsideCatalogue/client'
import { lookUpCovers } from './outsideCatalogue/lookUp'
import { fetchCovers, toCatalogueQuery, searchOutside } from './outsideCatalogue/searchOutside'
import { findWorks, filterWorks, noMatches, loadSearchResponse, findSeriesName, type CatalogueMatches } from './ownCatalogue'
import { searchKeys } from './recognise'
import { cancelPendingSearch, survivesDebounce } from './searchDebounce'
import { withoutLeadingFillers } from './spellingVariants'

/** Searches Ruvo's catalogue. Without an exact match, also searches outside, unless a later request will (`defer`). */
export async function search(context: CatalogueContext, reader: Reader, query: SearchQuery & { defer: boolean }) {
  cancelPendingSearch(reader.sessionId)
  const matches = await findWorks(context.db, reader.id, query)
  lookUpCovers(context, matches.ids)
  const canSearchOutside = query.q !== '' && isCatalogueConfigured(context)
  if (query.defer) {
    const pending = canSearchOutside && matches.ids.length < query.limit
    return loadSearchResponse(context.db, reader.id, query.q, matches, pending)
  }
  if (canSearchOutside && !matches.areExact) {
    const maySearchNow = isValidIsbn(query.q) || await survivesDebounce(reader.sessionId)
    if (maySearchNow) return searchOutsideToo(context, reader, query, matches)
  }
  return loadSearchResponse(context.db, reader.id, query.q, matches, false)
}

/** Searches the outside catalogue, for clients that already show the results of Ruvo's own catalogue. */
export async function searchRemote(context: CatalogueContext, reader: Reader, query: SearchQuery) {
  const { db } = context
  if (!query.q || !isCatalogueConfigured(context)) return loadSearchResponse(db, reader.id, query.q, noMatches, false)
  // During an outage the search fails at once, so there is no need to wait for a pause in typing.
  const isReplacedByNewerSearch = !await hasOutage(db) && !await survivesDebounce(reader.sessionId)
  if (isReplacedByNewerSearch) {
    await refundCalls(context, 'remoteSearch', reader.id)
    return loadSearchResponse(db, reader.id, query.q, noMatches, false)
  }
  const [key = '', possibleSeries = ''] = await searchKeys(db, [query.q, withoutLeadingFillers(query.q)])
  const series = await findSeriesName(db, key, possibleSeries)
  return searchOutsideToo(context, reader, query, { ...noMatches, series })
}

const timeoutMs = 5000

/** The last failed search of each session. If the reader repeats it, it is tried even during an outage. */
const failedSearches = new Map<Id, string>()

/** Searches the outside catalogue, adds its results to Ruvo's own catalogue, and returns them after `ownMatches`. */
async function searchOutsideToo(
  context: CatalogueContext, reader: Reader, query: SearchQuery, ownMatches: CatalogueMatches,
) {
  const { db } = context
  try {
    const outsideIds = await searchOutsideWithCovers(context, reader, query)
    const matches = await addOutsideMatches(db, reader, query, ownMatches, outsideIds)
    return await loadSearchResponse(db, reader.id, query.q, matches, false)
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    failedSearches.set(reader.sessionId, query.q)
    if (ownMatches.ids.length) return loadSearchResponse(db, reader.id, query.q, ownMatches, false)
    throw new ApiError('provider_unavailable')
  }
}

async function searchOutsideWithCovers(context: CatalogueContext, reader: Reader, query: SearchQuery): Promise<Id[]> {
  const startedAt = performance.now()
  const isRetry = failedSearches.get(reader.sessionId) === query.q
  const { ids, covers } = await searchOutside(
    { ...context, isAwaited: true, ignoresOutage: isRetry },
    toCatalogueQuery(query.q), query.limit, reader.locale)
  failedSearches.delete(reader.sessionId)
  if (isRetry) await clearOutage(context.db)
  await fetchCovers(context, covers, timeoutMs - (performance.now() - startedAt))
  return ids
}

async function addOutsideMatches(
  db: Db, reader: Reader, query: SearchQuery, ownMatches: CatalogueMatches, outsideIds: Id[],
): Promise<CatalogueMatches> {
  const searchAgain = () => findWorks(db, reader.id, query)
  // If a reader had entered the ISBN for the wrong work, the outside results have corrected that.
  const mayHaveCorrectedMatch = isValidIsbn(query.q)
  const ownIds = mayHaveCorrectedMatch ? (await searchAgain()).ids : ownMatches.ids
  const matchingOutsideIds = await filterWorks(db, outsideIds, query)
  const ids = [...new Set([...ownIds, ...matchingOutsideIds])].slice(0, query.limit)
  const suggestion = ids.length ? null : (await searchAgain()).suggestion
  return { ...ownMatches, ids, suggestion }
}
