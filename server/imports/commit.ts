import { randomUUID } from 'node:crypto'
import { and, eq, sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { awardBadges } from '../badges/award'
import { addWorks } from '../books/works'
import { dayIn, now } from '../clock'
import { firstRow, list, rows, type Db } from '../db'
import { importJobs, reviews, userBooks, works, type ImportedRow } from '../db/schema'
import { hasValues, insertMany } from '../db/write'
import type { Reader } from '../http/access'
import { ApiError, found } from '../http/errors'
import { libraryWrite, tellFellowReaders } from '../library/readings'
import { merged, newReadings, whatIsMissing } from './readings'

type NewReading = typeof userBooks.$inferInsert
interface Committed { added: number, updated: number }
interface Match { place: number, row: ImportedRow, workId: Id | null }

/** Puts all matched rows onto the shelves, or none. A repeat finds no more rows and adds nothing. */
export function commitImport(db: Db, reader: Reader, jobId: Id): Promise<Committed> {
  return libraryWrite(db, reader.id, async tx => {
    found(await firstRow(tx, sql`select from import_jobs where id = ${jobId} and user_id = ${reader.id} for update`))
    if (await firstRow(tx, sql`select from import_rows where job_id = ${jobId} and state = 'pending' limit 1`)) {
      throw new ApiError('import_running')
    }
    const matches = await rows<Match>(tx, sql`
      update import_rows set state = 'added' where job_id = ${jobId} and state in ('found', 'review')
      returning place, "row", work_id as "workId"`)
    await tx.update(importJobs).set({ committedAt: now() }).where(eq(importJobs.id, jobId))
    if (!matches.length) return { added: 0, updated: 0 }

    const books = await byWork(tx, matches)
    const committed = await putOnShelves(tx, reader, books)
    await tellFellowReaders(tx, reader.id, [...books.keys()])
    await awardBadges(tx, reader.id, { today: dayIn(reader.timeZone), fromImport: true })
    return committed
  })
}

/** One row for each work. Rows that no catalogue knew make their works now. */
async function byWork(tx: Db, matches: Match[]): Promise<Map<Id, ImportedRow>> {
  matches.sort((a, b) => a.place - b.place)
  const unknown = matches.filter(match => !match.workId)
  const made = await addWorks(tx, unknown.map(({ row }) => ({
    title: row.title,
    authors: row.authors.map(name => ({ name })),
    firstPublished: row.year,
    pages: row.pages,
    editions: row.isbn ? [{ isbn: row.isbn, pages: row.pages }] : [],
  })))
  unknown.forEach((match, at) => { match.workId = made[at] ?? null })

  const books = new Map<Id, ImportedRow>()
  for (const { workId, row } of matches) {
    const first = workId && books.get(workId)
    if (workId) books.set(workId, first ? merged(first, row) : row)
  }
  return books
}

async function putOnShelves(tx: Db, reader: Reader, books: Map<Id, ImportedRow>): Promise<Committed> {
  const shelves = await tx
    .select({
      workId: works.id,
      pages: works.pages,
      reading: userBooks,
      isReviewed: sql<boolean>`exists (select from reviews where user_book_id = ${userBooks.id})`,
    })
    .from(works)
    .leftJoin(userBooks, and(eq(userBooks.workId, works.id), eq(userBooks.userId, reader.id), userBooks.newest))
    .where(sql`${works.id} = any(${list([...books.keys()], 'uuid')})`)

  const today = dayIn(reader.timeZone)
  const added: NewReading[] = []
  const written: (typeof reviews.$inferInsert)[] = []
  const committed = { added: 0, updated: 0 }
  for (const { workId, pages, reading, isReviewed } of shelves) {
    const row = books.get(workId)
    if (!row) continue
    const userBookId = reading?.id ?? randomUUID()
    const writesReview = row.review !== '' && !isReviewed
    if (writesReview) written.push({ userBookId, text: row.review, spoiler: false, visibility: 'friends' })
    if (reading) {
      const change = whatIsMissing(reading, row)
      if (!hasValues(change) && !writesReview) continue
      await tx.update(userBooks).set({ ...change, updatedAt: now() }).where(eq(userBooks.id, userBookId))
      committed.updated++
    } else {
      const readings = newReadings(row, pages, today)
      // The review belongs to the newest reading.
      const idOf = (at: number) => at === readings.length - 1 ? userBookId : randomUUID()
      added.push(...readings.map((each, at) => ({ ...each, id: idOf(at), userId: reader.id, workId })))
      committed.added++
    }
  }
  await insertMany(tx, userBooks, added)
  await insertMany(tx, reviews, written)
  return committed
}
