import { isValidIsbn } from '@contract/isbn'
import type { Id, SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import { localeOf } from '../account/locale'
import type { JsonText } from '../db'
import type { Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { refundCalls } from '../http/limits'
import { isAway, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from './outsideCatalogue/client'
import { lookUpCovers } from './outsideCatalogue/lookUp'
import { fetchCovers, toCatalogueQuery, searchOutside } from './outsideCatalogue/searchOutside'
import { findWorks, filterWorks, nothing, searchResponse, findSeriesName, type CatalogueMatches } from './ownCatalogue'
import { searchKeys } from './recognise'
import { cancelPendingSearch, survivesDebounce } from './searchDebounce'
import { withoutLeadingFillers } from './spellingVariants'

/**
 * The search of the own catalogue. When nothing there is surely meant, the outside one is asked as well, unless the
 * caller can do that by itself (`defer`).
 */
export async function search(
  asking: CatalogueContext, reader: Reader, query: SearchQuery & { defer: boolean },
): Promise<JsonText<SearchResponse>> {
  cancelPendingSearch(reader.sessionId)
  const own = await findWorks(asking.db, reader.id, query)
  lookUpCovers(asking, own.ids)
  const hasMore = query.q !== '' && isCatalogueConfigured(asking)
  if (!query.defer && !own.areExact && hasMore) {
    const isWanted = isValidIsbn(query.q) || await survivesDebounce(reader.sessionId)
    if (isWanted) return searchBeyond(asking, reader, query, own)
    return searchResponse(asking.db, reader.id, query.q, own, false)
  }
  const pending = query.defer && own.ids.length < query.limit && hasMore
  return searchResponse(asking.db, reader.id, query.q, own, pending)
}

/** The second pass of a search, for callers that have shown what the own catalogue knows. */
export async function searchRemote(asking: CatalogueContext, reader: Reader, query: SearchQuery) {
  const { db } = asking
  if (!query.q || !isCatalogueConfigured(asking)) return searchResponse(db, reader.id, query.q, nothing, false)
  // While the outside catalogue is away, that is known at once.
  if (await isAway(db) || await survivesDebounce(reader.sessionId)) {
    const [key = '', name = ''] = await searchKeys(db, [query.q, withoutLeadingFillers(query.q)])
    return searchBeyond(asking, reader, query, { ...nothing, series: await findSeriesName(db, key, name) })
  }
  await refundCalls(asking, 'remoteSearch', reader.id)
  return searchResponse(db, reader.id, query.q, nothing, false)
}

const timeoutMs = 5000

/** What could not be looked for, by session. Whoever asks for the same text once more wants it tried again. */
const missed = new Map<Id, string>()

/** Asks the outside catalogue. What it finds joins the own one, so that every other call works with it. */
async function searchBeyond(asking: CatalogueContext, reader: Reader, query: SearchQuery, own: CatalogueMatches) {
  const { db } = asking
  const began = performance.now()
  const ignoresOutage = missed.get(reader.sessionId) === query.q
  try {
    const { ids, covers } = await searchOutside(
      { ...asking, isAwaited: true, ignoresOutage },
      toCatalogueQuery(query.q), query.limit, await localeOf(db, reader.id))
    // Others may try theirs again until it counts as back.
    if (ignoresOutage) missed.delete(reader.sessionId)
    else missed.clear()
    await fetchCovers(asking, covers, timeoutMs - (performance.now() - began))
    // Whose number it is, the outside catalogue knows better than a reader who has typed it. Now the own one does, too.
    const known = isValidIsbn(query.q) ? (await findWorks(db, reader.id, query)).ids : own.ids
    const all = [...new Set([...known, ...await filterWorks(db, ids, query)])].slice(0, query.limit)
    const { suggestion } = all.length ? nothing : await findWorks(db, reader.id, query)
    return await searchResponse(db, reader.id, query.q, { ...own, ids: all, suggestion }, false)
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    missed.set(reader.sessionId, query.q)
    if (own.ids.length) return searchResponse(db, reader.id, query.q, own, false)
    throw new ApiError('provider_unavailable')
  }
}
