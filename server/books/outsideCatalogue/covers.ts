/*
 * Fetches a cover by its outside number, decodes and prepares it, and only then opens a
 * transaction that links it to a work or edition. A cover that doesn't exist ends the run quietly,
 * while a failed download throws `CatalogueUnavailable`, which lets callers schedule another
 * attempt.
 */
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import type { Config } from '../../config'
import { firstRow } from '../../db'
import type { editions, works } from '../../db/schema'
import { readBodyUpTo } from '../../http/input'
import { decodePicture } from '../../pictures/decode'
import { preparePicture, storePicture } from '../../pictures/store'
import { CatalogueUnavailable, tooManyRequests, userAgent, type CatalogueContext } from './client'

/**
 * One signal spans all redirects and the reading of the body, so this limits the whole download,
 * not a single request.
 */
const timeoutMs = 5000
const maxFileBytes = 10 * 1024 * 1024
const maxRedirects = 4

/** Downloads a cover and adds it to the work or edition, unless it already has one. */
export async function fetchAndStoreCover(
  { db, config }: CatalogueContext, table: typeof works | typeof editions, id: Id, outsideCoverId: number,
) {
  const bytes = await fetchPicture(config, outsideCoverId)
  const picture = bytes && await decodePicture(bytes)
  if (!picture) return
  // The catalogue sends a single pixel if it has no cover.
  const isPlaceholder = picture.width < 2
  if (isPlaceholder) return
  const prepared = await preparePicture(picture, 'cover')
  await db.transaction(async tx => {
    // The row lock makes a second download for the same row wait. It then finds `cover_id` filled
    // and stores no picture.
    const needsCover = await firstRow(tx, sql`
      select from ${table} where id = ${id} and ${table.coverId} is null for update`)
    if (!needsCover) return
    // eslint-disable-next-line ruvo/sql-names -- Both tables have this column.
    await tx.execute(sql`update ${table} set cover_id = ${await storePicture(tx, prepared)} where id = ${id}`)
  })
}

/** Downloads a picture, or returns null if there is none (status 404). Redirects must lead to the configured hosts. */
async function fetchPicture(config: Config, outsideCoverId: number): Promise<Buffer | null> {
  if (!config.catalogueCoversUrl) return null
  const signal = AbortSignal.timeout(timeoutMs)
  let address = new URL(`${config.catalogueCoversUrl}/b/id/${outsideCoverId}-L.jpg?default=false`)
  try {
    for (let redirects = 0; redirects <= maxRedirects; redirects++) {
      // Redirects are followed by hand, so that this check runs before each request, including
      // those to a redirect's target.
      if (!isAllowedHost(config, address)) return null
      const response = await fetch(address, { headers: { 'User-Agent': userAgent(config) }, redirect: 'manual', signal })
      const redirectTarget = response.headers.get('location')
      if (response.ok) return await readBodyUpTo(maxFileBytes, response)
      await response.body?.cancel()
      if (response.status === tooManyRequests || response.status >= 500) throw new Error(`Status ${response.status}`)
      if (!redirectTarget) return null
      address = new URL(redirectTarget, address)
    }
  } catch {
    throw new CatalogueUnavailable()
  }
  return null
}

function isAllowedHost(config: Config, { origin, protocol, hostname }: URL): boolean {
  if (origin === new URL(config.catalogueCoversUrl).origin) return true
  // The added dots limit a match to whole labels: with `pics.test` configured, `a.pics.test`
  // matches, but `mypics.test` doesn't.
  return protocol === 'https:' && config.catalogueCoverHosts.some(host => `.${hostname}`.endsWith(`.${host}`))
}
