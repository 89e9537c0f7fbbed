import { sql } from 'drizzle-orm'
import { isValidIsbn, normalizeIsbn } from '@contract/isbn'
import type { Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import { waitUpTo } from '../../background'
import { now } from '../../clock'
import { sqlArray, rows } from '../../db'
import { works } from '../../db/schema'
import { findOrAddWorks } from '../works'
import { fetchFromCatalogue, type CatalogueContext } from './client'
import { fetchAndStoreCover } from './covers'
import { retryLaterIfUnavailable } from './lookUp'
import { queueDownload } from './requestQueue'
import { factsOfWork, workSearchResponse, hasIsbn, searchFields } from './responses'

/** A search by ISBN, by title and author, or by any words. */
export type CatalogueQuery = { isbn: string } | { title: string, author: string } | { q: string }

export const toCatalogueQuery = (text: string): CatalogueQuery =>
  isValidIsbn(text) ? { isbn: normalizeIsbn(text) } : { q: text }

interface OutsideMatches {
  ids: Id[]
  /** Covers for the works that have none yet. */
  covers: { workId: Id, outsideCoverId: number }[]
}

/** Adds the results of an outside search to Ruvo's catalogue. `lang` is the preferred language of their editions. */
export async function searchOutside(
  context: CatalogueContext, query: CatalogueQuery, limit: number, lang?: Locale | null,
): Promise<OutsideMatches> {
  const isbn = 'isbn' in query ? query.isbn : undefined
  const response = await fetchFromCatalogue(context, '/search.json', workSearchResponse, {
    ...query, ...(lang && { lang }), fields: searchFields, limit: `${limit}`,
  })

  const results = response?.docs.filter(work => !isbn || hasIsbn(work, isbn)).slice(0, limit) ?? []
  return context.db.transaction(async tx => {
    const ids = await findOrAddWorks(tx, results.map(work => factsOfWork(work, isbn)))
    const worksWithoutCover = await rows<{ id: Id }>(tx, sql`
      update works set looked_up_at = ${now().toISOString()}
      where id = any(${sqlArray(ids, 'uuid')}) and cover_id is null returning id`)
    const covers = worksWithoutCover.flatMap(({ id }) => {
      const outsideCoverId = results[ids.indexOf(id)]?.cover_i
      return outsideCoverId ? [{ workId: id, outsideCoverId }] : []
    })
    return { ids: [...new Set(ids)], covers }
  })
}

/** Downloads covers and waits for them until the timeout. Unfinished downloads continue in the background. */
export function fetchCovers(context: CatalogueContext, covers: OutsideMatches['covers'], timeoutMs: number): Promise<boolean> {
  const download = ({ workId, outsideCoverId }: OutsideMatches['covers'][number]) => {
    const fetchCover = () => fetchAndStoreCover(context, works, workId, outsideCoverId)
    return retryLaterIfUnavailable(context.db, workId, () => queueDownload(fetchCover))
  }
  return waitUpTo(timeoutMs, () => Promise.all(covers.map(download)))
}
