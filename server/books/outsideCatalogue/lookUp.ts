import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown, waitUpTo } from '../../background'
import { ago, hourMs, minuteMs, now } from '../../clock'
import { firstRow, sqlArray, rows, type Db } from '../../db'
import { editions, works } from '../../db/schema'
import { compareWithCatalogue } from '../recognise'
import { findOrAddWorks } from '../works'
import { fetchFromCatalogue, hasOutage, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from './client'
import { fetchAndStoreCover } from './covers'
import { queueDownload } from './requestQueue'
import {
  authorResponse, editionsResponse, factsOfEdition, factsOfWork, workSearchResponse, searchFields, titlesOf,
  workResponse,
} from './responses'

interface KnownWork { id: Id, title: string, author: string | null, outsideKey: string | null }

const knownWorkColumns = sql`id, title, author_refs -> 0 ->> 'name' as author, outside_key as "outsideKey"`

/** Looks up missing covers in the background, once for each work. */
export function lookUpCovers(context: CatalogueContext, workIds: readonly Id[]) {
  if (isCatalogueConfigured(context) && workIds.length) runInBackground(() => fetchMissingCovers(context, workIds))
}

const maxWorksPerRun = 30

/** Whether the work may be looked up now. After an outage, it has to wait for the next attempt. */
const isDue = () => sql`(look_again_at is null or look_again_at <= ${now().toISOString()})`
const needsCover = () => sql`cover_id is null and looked_up_at is null and ${isDue()}`

/** Looks up missing covers of books on shelves, such as those that were imported or added during an outage. */
export async function lookUpCoversOnShelves(context: CatalogueContext) {
  if (!isCatalogueConfigured(context)) return
  const worksWithoutCover = await rows<{ id: Id }>(context.db, sql`
    select id from works where ${needsCover()} and exists (select from user_books where work_id = works.id)
    limit ${maxWorksPerRun}`)
  lookUpCovers(context, worksWithoutCover.map(work => work.id))
}

async function fetchMissingCovers(context: CatalogueContext, workIds: readonly Id[]) {
  const { db } = context
  const worksWithoutCover = await rows<{ id: Id }>(db, sql`
    select id from works where id = any(${sqlArray(workIds, 'uuid')}) and ${needsCover()}`)
  for (const { id } of worksWithoutCover) {
    if (isShuttingDown() || await hasOutage(db)) return
    // Mark the work first, so that no other server or request looks it up at the same time.
    const work = await firstRow<KnownWork>(db, sql`
      update works set looked_up_at = ${now().toISOString()} where id = ${id} and ${needsCover()} returning ${knownWorkColumns}`)
    if (!work) continue
    await retryLaterIfUnavailable(db, id, async () => {
      const searchResult = await completeFromOutsideSearch(context, work)
      await addCover(context, id, searchResult?.cover_i)
    })
  }
}

/** Looks up a work's editions with their covers, its description, and its authors' dates, in the background. */
export function lookUpDetails(context: CatalogueContext, workId: Id) {
  if (isCatalogueConfigured(context)) runInBackground(() => fetchDetailsOnce(context, workId))
}

const [longTimeoutMs, shortTimeoutMs] = [10_000, 1000]
let lastTimeoutAt = new Date(0)

/** Looks up a work's details. Waits for its editions and their covers, so that the reader can choose a cover. */
export async function lookUpEditions({ db, config }: CatalogueContext, workId: Id) {
  const context = { db, config, hasPriority: true }
  if (!isCatalogueConfigured(context)) return
  const timeoutMs = lastTimeoutAt > ago(minuteMs) ? shortTimeoutMs : longTimeoutMs
  const isDone = await waitUpTo(timeoutMs, () => fetchDetailsOnce(context, workId))
  // Short timeouts don't count, since normal responses may take longer.
  if (!isDone && timeoutMs === longTimeoutMs) lastTimeoutAt = now()
}

/** Unfinished lookups. If a reader opens a book's page and then its covers, both use the same lookup. */
const pendingDetails = new Map<Id, Promise<void>>()

function fetchDetailsOnce(context: CatalogueContext, workId: Id): Promise<void> {
  const pending = pendingDetails.get(workId)
  if (pending) return pending
  const details = fetchDetails(context, workId).finally(() => pendingDetails.delete(workId))
  pendingDetails.set(workId, details)
  return details
}

async function fetchDetails(context: CatalogueContext, workId: Id) {
  const { db } = context
  if (await hasOutage(db)) return
  const work = await firstRow<KnownWork>(db, sql`
    update works set detailed_at = ${now().toISOString()}, looked_up_at = coalesce(looked_up_at, ${now().toISOString()})
    where id = ${workId} and detailed_at is null and ${isDue()} returning ${knownWorkColumns}`)
  if (work) await retryLaterIfUnavailable(db, workId, () => addDetails(context, work))
}

/** Waits only for the editions and their covers. The rest loads in the background, even if covers are unavailable. */
async function addDetails(context: CatalogueContext, work: KnownWork) {
  const searchResult = work.outsideKey ? null : await completeFromOutsideSearch(context, work)
  const outsideKey = work.outsideKey ?? searchResult?.key
  if (!outsideKey) return
  const lookUpInBackground = (lookUp: () => Promise<unknown>) =>
    runInBackground(() => retryLaterIfUnavailable(context.db, work.id, lookUp))
  lookUpInBackground(() => addCover(context, work.id, searchResult?.cover_i))
  const pendingEditions = addEditionsWithCovers(context, work, outsideKey)
  lookUpInBackground(() => addDescriptionAndAuthorDates(context, work.id, outsideKey))
  await pendingEditions
}

/** If the outside catalogue or its covers are unavailable, schedules another attempt for this work in an hour. */
export async function retryLaterIfUnavailable(db: Db, workId: Id, lookUp: () => Promise<unknown>) {
  try {
    await lookUp()
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    const nextAttemptAt = new Date(now().getTime() + hourMs)
    await db.execute(sql`
      update works set looked_up_at = null, detailed_at = null, look_again_at = ${nextAttemptAt.toISOString()}
      where id = ${workId}`)
  }
}

/** Several results are compared with the work, since the first may be another book by the same author. */
const maxSearchResults = 5

/** Finds a work in the outside catalogue by title and author, and adds the data that was missing. */
async function completeFromOutsideSearch(context: CatalogueContext, { id, title, author }: KnownWork) {
  const query = { title, ...(author && { author }), fields: searchFields, limit: `${maxSearchResults}` }
  const response = await fetchFromCatalogue(context, '/search.json', workSearchResponse, query)
  const results = response?.docs ?? []
  const facts = results.map(result => factsOfWork(result))
  const { books, works: knownWorks } = await compareWithCatalogue(context.db, facts)
  const matchingIndex = books.findIndex(book => knownWorks.find(book)?.id === id)
  const searchResult = results[matchingIndex]
  if (!searchResult) return null
  await context.db.transaction(tx => findOrAddWorks(tx, [{ ...factsOfWork(searchResult), id }]))
  return searchResult
}

async function addCover(context: CatalogueContext, workId: Id, outsideCoverId: number | undefined) {
  if (outsideCoverId) await queueDownload(() => fetchAndStoreCover(context, works, workId, outsideCoverId))
}

async function addDescriptionAndAuthorDates(context: CatalogueContext, workId: Id, outsideKey: string) {
  const response = await fetchFromCatalogue(context, `${outsideKey}.json`, workResponse)
  if (response?.description) {
    await context.db.execute(sql`
      update works set description = ${response.description} where id = ${workId} and description is null`)
  }
  await addAuthorDates(context, workId)
}

const maxEditions = 50
const maxCovers = 12

async function addEditionsWithCovers(context: CatalogueContext, work: KnownWork, outsideKey: string) {
  const response = await fetchFromCatalogue(
    context, `${outsideKey}/editions.json`, editionsResponse, { limit: `${maxEditions}` })
  const outsideEditions = response?.entries.map(factsOfEdition) ?? []
  if (!outsideEditions.length) return
  const pages = median(outsideEditions.flatMap(edition => edition.pages ?? []))
  const titles = titlesOf(outsideEditions)
  await context.db.transaction(tx => findOrAddWorks(tx, [
    { id: work.id, title: work.title, titles, authors: [], editions: outsideEditions, pages },
  ]))
  const coverIdsByKey = new Map(outsideEditions.flatMap(({ outsideCoverId, outsideKey: editionKey }) =>
    outsideCoverId ? [[editionKey, outsideCoverId]] : []))
  await addEditionCovers(context, work.id, coverIdsByKey)
}

async function addEditionCovers(context: CatalogueContext, workId: Id, coverIdsByKey: ReadonlyMap<string, number>) {
  const editionsWithoutCover = await rows<{ id: Id, key: string }>(context.db, sql`
    select id, outside_key as key from editions
    where work_id = ${workId} and cover_id is null and outside_key = any(${sqlArray([...coverIdsByKey.keys()], 'text')})
    limit ${maxCovers}`)
  await Promise.all(editionsWithoutCover.map(({ id, key }) => {
    const fetchCover = () => fetchAndStoreCover(context, editions, id, coverIdsByKey.get(key) ?? 0)
    return retryLaterIfUnavailable(context.db, workId, () => queueDownload(fetchCover))
  }))
}

function median(values: number[]): number | undefined {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

async function addAuthorDates(context: CatalogueContext, workId: Id) {
  const authorsWithoutDates = await rows<{ id: Id, key: string }>(context.db, sql`
    select id, outside_key as key from authors join work_authors on author_id = id
    where work_id = ${workId} and outside_key is not null and birth_date is null`)
  for (const { id, key } of authorsWithoutDates) {
    const author = await fetchFromCatalogue(context, `/authors/${encodeURIComponent(key)}.json`, authorResponse)
    await context.db.execute(sql`
      update authors set birth_date = ${author?.birth_date ?? null}, death_date = ${author?.death_date ?? null}
      where id = ${id}`)
  }
}
