import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { inBackground, isShuttingDown, waitUpTo } from '../../background'
import { ago, hour, minute, now } from '../../clock'
import { firstRow, list, rows, type Db } from '../../db'
import { editions, works } from '../../db/schema'
import { compare } from '../recognise'
import { addWorks } from '../works'
import {
  authorAnswer, editionsAnswer, factsOfEdition, factsOfWork, foundWorks, searchFields, titlesOf, workAnswer,
} from './answers'
import { ask, isAway, isConfigured, CatalogueUnavailable, type CatalogueContext } from './client'
import { fetchCover } from './covers'
import { inTurn } from './turns'

interface KnownWork { id: Id, title: string, author: string | null, outsideKey: string | null }

const knownWork = sql`id, title, author_refs -> 0 ->> 'name' as author, outside_key as "outsideKey"`

/** Looks for the missing covers of works that somebody sees or adds for the first time. Nobody waits for it. */
export function lookUpCovers(asking: CatalogueContext, workIds: readonly Id[]) {
  if (isConfigured(asking) && workIds.length) inBackground(() => coversNow(asking, workIds))
}

const mostAtATime = 30

/** Not asked yet, or a while after the catalogue was away. */
const isDue = () => sql`(look_again_at is null or look_again_at <= ${now().toISOString()})`
const isBare = () => sql`cover_id is null and looked_up_at is null and ${isDue()}`

/** The same for books that came onto a shelf: from an import, a shared read, or while nothing could be asked. */
export async function lookUpAddedCovers(asking: CatalogueContext) {
  if (!isConfigured(asking)) return
  const bare = await rows<{ id: Id }>(asking.db, sql`
    select id from works where ${isBare()} and exists (select from user_books where work_id = works.id) limit ${mostAtATime}`)
  lookUpCovers(asking, bare.map(work => work.id))
}

async function coversNow(asking: CatalogueContext, workIds: readonly Id[]) {
  const { db } = asking
  const bare = await rows<{ id: Id }>(db, sql`select id from works where id = any(${list(workIds, 'uuid')}) and ${isBare()}`)
  for (const { id } of bare) {
    if (isShuttingDown() || await isAway(db)) return
    // Of several servers and readers, the first to mark a work asks.
    const work = await firstRow<KnownWork>(db, sql`
      update works set looked_up_at = ${now().toISOString()} where id = ${id} and ${isBare()} returning ${knownWork}`)
    if (work) await orAgainLater(db, id, async () => addCover(asking, id, await findWork(asking, work)))
  }
}

/** Asks for the editions with their covers, the description, and the lives of the authors of a work. */
export function lookUpDetails(asking: CatalogueContext, workId: Id) {
  if (isConfigured(asking)) inBackground(() => detailsOnce(asking, workId))
}

const [longestWait, shortWait] = [10_000, 1000]
let lastWaitedInVain = new Date(0)

/**
 * The same for a reader who wants to choose a cover: what isn't there by then they take for missing. Once somebody has
 * waited in vain, nobody waits for long for a minute.
 */
export async function lookUpEditions({ db, config }: CatalogueContext, workId: Id) {
  const asking = { db, config, isHopedFor: true }
  if (!isConfigured(asking)) return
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
  await orAgainLater(db, workId, async () => {
    const found = work.outsideKey ? null : await findWork(asking, work)
    const outsideKey = work.outsideKey ?? found?.key
    if (!outsideKey) return
    inBackground(() => orAgainLater(db, workId, () => addCover(asking, workId, found)))
    const covers = addEditions(asking, work, outsideKey)
    // Nobody waits for the rest, which comes also while the covers are away.
    inBackground(() => orAgainLater(db, workId, async () => {
      await addDescription(asking, workId, outsideKey)
      await addLives(asking, workId)
    }))
    await covers
  })
}

/** While the outside catalogue or its covers are away, a work stays as it was: not asked for. */
export async function orAgainLater(db: Db, workId: Id, look: () => Promise<unknown>) {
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
  const answers = (await ask(asking, '/search.json', foundWorks, question))?.docs ?? []
  const { books, works: known } = await compare(asking.db, answers.map(answer => factsOfWork(answer)))
  const found = answers[books.findIndex(book => known.find(book)?.id === id)]
  if (!found) return null
  await asking.db.transaction(tx => addWorks(tx, [{ ...factsOfWork(found), id }]))
  return found
}

async function addCover(asking: CatalogueContext, workId: Id, found: Awaited<ReturnType<typeof findWork>>) {
  const cover = found?.cover_i
  if (cover) await inTurn(() => fetchCover(asking, works, workId, cover))
}

async function addDescription(asking: CatalogueContext, id: Id, outsideKey: string) {
  const answer = await ask(asking, `${outsideKey}.json`, workAnswer)
  if (!answer?.description) return
  await asking.db.execute(sql`
    update works set description = ${answer.description} where id = ${id} and description is null`)
}

const mostEditions = 50
const mostCovers = 12

async function addEditions(asking: CatalogueContext, work: KnownWork, outsideKey: string) {
  const answer = await ask(asking, `${outsideKey}/editions.json`, editionsAnswer, { limit: `${mostEditions}` })
  const found = answer?.entries.map(factsOfEdition) ?? []
  if (!found.length) return
  const pages = middle(found.flatMap(edition => edition.pages ?? []))
  await asking.db.transaction(tx => addWorks(tx, [
    { id: work.id, title: work.title, titles: titlesOf(found), authors: [], editions: found, pages },
  ]))

  const covers = new Map(found.flatMap(({ cover, outsideKey: key }) => cover && key ? [[key, cover] as const] : []))
  const bare = await rows<{ id: Id, key: string }>(asking.db, sql`
    select id, outside_key as key from editions
    where work_id = ${work.id} and cover_id is null and outside_key = any(${list([...covers.keys()], 'text')})
    limit ${mostCovers}`)
  await Promise.all(bare.map(({ id, key }) => orAgainLater(asking.db, work.id, () =>
    inTurn(() => fetchCover(asking, editions, id, covers.get(key) ?? 0)))))
}

function middle(values: number[]): number | undefined {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

async function addLives(asking: CatalogueContext, workId: Id) {
  const unknown = await rows<{ id: Id, key: string }>(asking.db, sql`
    select id, outside_key as key from authors join work_authors on author_id = id
    where work_id = ${workId} and outside_key is not null and birth_date is null`)
  for (const { id, key } of unknown) {
    const life = await ask(asking, `/authors/${encodeURIComponent(key)}.json`, authorAnswer)
    await asking.db.execute(sql`
      update authors set birth_date = ${life?.birth_date ?? null}, death_date = ${life?.death_date ?? null}
      where id = ${id}`)
  }
}
