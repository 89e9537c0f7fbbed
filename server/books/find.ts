import type { SearchResponse } from '@contract/records'
import type { SearchQuery } from '@contract/requests/books'
import type { JsonText } from '../db'
import { ApiError } from '../http/errors'
import type { Viewer } from '../records/books'
import { isAway, isConfigured, OutsideAway, type Asking } from './outside/client'
import { lookUpCovers } from './outside/lookUp'
import { fetchCovers, questionOf, searchOutside } from './outside/search'
import { findWorks, fitting, searchResponse } from './search'

/**
 * The search of the own catalogue. When it has nothing, the outside one is asked as well, unless the caller can do that
 * by itself (`defer`).
 */
export async function search(
  asking: Asking, reader: Viewer, query: SearchQuery & { defer: boolean },
): Promise<JsonText<SearchResponse>> {
  const findings = await findWorks(asking.db, query)
  const hasMore = query.q !== '' && isConfigured(asking)
  if (!query.defer && !findings.ids.length && hasMore) return searchBeyond(asking, reader, query)

  lookUpCovers(asking, findings.ids)
  const pending = query.defer && findings.ids.length < query.limit && hasMore && !await isAway(asking.db)
  return searchResponse(asking.db, reader, findings, pending)
}

const patience = 5000

/** The search of the outside catalogue. What it finds joins the own one, so that every other call works with it. */
export async function searchBeyond(asking: Asking, reader: Viewer, query: SearchQuery) {
  const { db } = asking
  if (!query.q || !isConfigured(asking)) return searchResponse(db, reader, { ids: [], suggestion: null }, false)
  const began = performance.now()
  try {
    const { ids, covers } = await searchOutside(asking, questionOf(query.q), query.limit)
    await fetchCovers(asking, covers, patience - (performance.now() - began))
    const fit = await fitting(db, ids, query)
    const { suggestion } = fit.length ? { suggestion: null } : await findWorks(db, query)
    return await searchResponse(db, reader, { ids: fit, suggestion }, false)
  } catch (error) {
    throw error instanceof OutsideAway ? new ApiError('provider_unavailable') : error
  }
}
