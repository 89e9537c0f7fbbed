import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { runInBackground, isShuttingDown, waitUpTo } from '../../background'
import { ago, hour, minute, now } from '../../clock'
import { firstRow, sqlArray, rows, type Db } from '../../db'
import { editions, works } from '../../db/schema'
import { compare } from '../recognise'
import { addWorks } from '../works'
import { ask, isAway, isCatalogueConfigured, CatalogueUnavailable, type CatalogueContext } from './client'
import { fetchCover } from './covers'
import { queueDownload } from './requestQueue'
import {
  authorResponse, editionsResponse, factsOfEdition, factsOfWork, workSearchResponse, searchFields, titlesOf,
  workResponse,
} from './responses'

interface KnownWork { id: Id, title: string, author: string | null, outsideKey: string | null }

const knownWork = sql`id, title, author_refs -> 0 ->> 'name' as author, outside_key as "outsideKey"`

/** Looks for the missing covers of works that somebody sees or adds for the first time. Nobody waits for it. */
export function lookUpCovers(asking: CatalogueContext, workIds: readonly Id[]) {
  if (isCatalogueConfigured(asking) && workIds.length) runInBackground(() => coversNow(asking, workIds))
}

const mostAtATime = 30

/** Not asked yet, or a while after the catalogue was away. */
const isDue = () => sql`(look_again_at is null or look_again_at <= ${now().toISOString()})`
const isBare = () => sql`cover_id is null and looked_up_at is null and ${isDue()}`

/** The same for books that came onto a shelf: from an import, a shared read, or while nothing could be asked. */
export async function lookUpCoversOnShelves(asking: CatalogueContext) {
  if (!isCatalogueConfigured(asking)) return
  const bare = await rows<{ id: Id }>(asking.db, sql`
    select id from works where ${isBare()} and exists (select from user_books where work_id = works.id) limit ${mostAtATime}`)
  lookUpCovers(asking, bare.map(work => work.id))
}

async function coversNow(asking: CatalogueContext, workIds: readonly Id[]) {
  const { db } = asking
  const bare = await rows<{ id: Id }>(db, sql`select id from works where id = any(${sqlArray(workIds, 'uuid')}) and ${isBare()}`)
  for (const { id } of bare) {
    if (isShuttingDown() || await isAway(db)) return
    // Of several servers and readers, the first to mark a work asks.
    const work = await firstRow<KnownWork>(db, sql`
      update works set looked_up_at = ${now().toISOString()} where id = ${id} and ${isBare()} returning ${knownWork}`)
    if (work) await retryLaterIfUnavailable(db, id, async () => addCover(asking, id, await findWork(asking, work)))
  }
}

/** Asks for the editions with their covers, the description, and the lives of the authors of a work. */
export function lookUpDetails(asking: CatalogueContext, workId: Id) {
  if (isCatalogueConfigured(asking)) runInBackground(() => detailsOnce(asking, workId))
}

const [longestWait, shortWait] = [10_000, 1000]
let lastWaitedInVain = new Date(0)

/**
 * The same for a reader who wants to choose a cover: what isn't there by then they take for missing. Once somebody has
 * waited in vain, nobody waits for long for a minute.
 */
export async function lookUpEditions({ db, config }: CatalogueContext, workId: Id) {
  const asking = { db, config, hasPriority: true }
  if (!isCatalogueConfigured(asking)) return
  const timeoutMs = lastWaitedInVain > ago(minute) ? shortWait : longestWait
  const isDone = await waitUpTo(timeoutMs, () => detailsOnce(asking, workId))
  // A short wait says nothing: many a good answer takes longer.
  if (!isDone && timeoutMs === longestWait) lastWaitedInVain = now()
}

/** Until the covers are there: whoever opens a book's page and then its covers waits for the same answers. */
const underWay = new Map<Id, Promise<void>>()

function detailsOnce(asking: CatalogueContext, workId: Id): Promise<void> {
  const details = underWay.get(workId) ?? detailsNow(asking, workId).finally(() => underWay.delete(workId))
  underWay.set(workId, details)
  return details
}

async function detailsNow(asking: CatalogueContext, workId: Id) {
  const { db } = asking
  if (await isAway(db)) return
  const work = await firstRow<KnownWork>(db, sql`
    update works set detailed_at = ${now().toISOString()}, looked_up_at = coalesce(looked_up_at, ${now().toISOString()})
    where id = ${workId} and detailed_at is null and ${isDue()} returning ${knownWork}`)
  if (!work) return
  await retryLaterIfUnavailable(db, workId, async () => {
    const found = work.outsideKey ? null : await findWork(asking, work)
    const outsideKey = work.outsideKey ?? found?.key
    if (!outsideKey) return
    runInBackground(() => retryLaterIfUnavailable(db, workId, () => addCover(asking, workId, found)))
    const covers = addEditions(asking, work, outsideKey)
    // Nobody waits for the rest, which comes also while the covers are away.
    runInBackground(() => retryLaterIfUnavailable(db, workId, async () => {
      await addDescription(asking, workId, outsideKey)
      await addLives(asking, workId)
    }))
    await covers
  })
}

/** While the outside catalogue or its covers are away, a work stays as it was: not asked for. */
export async function retryLaterIfUnavailable(db: Db, workId: Id, look: () => Promise<unknown>) {
  try {
    await look()
  } catch (error) {
    if (!(error instanceof CatalogueUnavailable)) throw error
    await db.execute(sql`
      update works set looked_up_at = null, detailed_at = null, look_again_at = ${new Date(now().getTime() + hour).toISOString()}
      where id = ${workId}`)
  }
}

/** Answers looked through for the one that tells of the work: the first may be another book of the same author. */
const mostAnswers = 5

/** Finds a work by title and author, and keeps what is known of it. */
async function findWork(asking: CatalogueContext, { id, title, author }: KnownWork) {
  const question = { title, ...(author && { author }), fields: searchFields, limit: `${mostAnswers}` }
  const answers = (await ask(asking, '/search.json', workSearchResponse, question))?.docs ?? []
  const { books, works: known } = await compare(asking.db, answers.map(answer => factsOfWork(answer)))
  const found = answers[books.findIndex(book => known.find(book)?.id === id)]
  if (!found) return null
  await asking.db.transaction(tx => addWorks(tx, [{ ...factsOfWork(found), id }]))
  return found
}

async function addCover(asking: CatalogueContext, workId: Id, found: Awaited<ReturnType<typeof findWork>>) {
  const cover = found?.cover_i
  if (cover) await queueDownload(() => fetchCover(asking, works, workId, cover))
}

async function addDescription(asking: CatalogueContext, id: Id, outsideKey: string) {
  const answer = await ask(asking, `${outsideKey}.json`, workResponse)
  if (!answer?.description) return
  await asking.db.execute(sql`
    update works set description = ${answer.description} where id = ${id} and description is null`)
}

const mostEditions = 50
const mostCovers = 12

async function addEditions(asking: CatalogueContext, work: KnownWork, outsideKey: string) {
  const answer = await ask(asking, `${outsideKey}/editions.json`, editionsResponse, { limit: `${mostEditions}` })
  const found = answer?.entries.map(factsOfEdition) ?? []
  if (!found.length) return
  const pages = middle(found.flatMap(edition => edition.pages ?? []))
  await asking.db.transaction(tx => addWorks(tx, [
    { id: work.id, title: work.title, titles: titlesOf(found), authors: [], editions: found, pages },
  ]))

  const covers = new Map(found.flatMap(({ cover, outsideKey: key }) => cover && key ? [[key, cover] as const] : []))
  const bare = await rows<{ id: Id, key: string }>(asking.db, sql`
    select id, outside_key as key from editions
    where work_id = ${work.id} and cover_id is null and outside_key = any(${sqlArray([...covers.keys()], 'text')})
    limit ${mostCovers}`)
  await Promise.all(bare.map(({ id, key }) => retryLaterIfUnavailable(asking.db, work.id, () =>
    queueDownload(() => fetchCover(asking, editions, id, covers.get(key) ?? 0)))))
}

function middle(values: number[]): number | undefined {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

async function addLives(asking: CatalogueContext, workId: Id) {
  const unknown = await rows<{ id: Id, key: string }>(asking.db, sql`
    select id, outside_key as key from authors join work_authors on author_id = id
    where work_id = ${workId} and outside_key is not null and birth_date is null`)
  for (const { id, key } of unknown) {
    const life = await ask(asking, `/authors/${encodeURIComponent(key)}.json`, authorResponse)
    await asking.db.execute(sql`
      update authors set birth_date = ${life?.birth_date ?? null}, death_date = ${life?.death_date ?? null}
      where id = ${id}`)
  }
}
