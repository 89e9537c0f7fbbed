/*
 * Inserts works, their authors and library books straight into the tables, so that tests can start
 * from known data. `addBook` creates a work through `addWork` unless it is given a `workId`, and
 * both take the new id from the returned row.
 */
import { sql } from 'drizzle-orm'
import type { Db } from '../db'
import { authors, userBooks, workAuthors, works } from '../db/schema'

type NewWork = Partial<typeof works.$inferInsert> & { authors?: string[] }

export function idOf(rows: { id: string }[]): string {
  if (!rows[0]) throw new Error('The query returned no row.')
  return rows[0].id
}

/** Adds a work to the catalogue and returns its id. */
export async function addWork(
  db: Db, title: string, { authors: authorNames = ['Mara Linden'], ...columns }: NewWork = {},
) {
  const workId = idOf(await db.insert(works).values({ title, ...columns }).returning({ id: works.id }))
  for (const [place, name] of authorNames.entries()) {
    // An author with the same key is reused. Setting the name again looks redundant, but `do
    // nothing` would return no row and `idOf` would throw.
    const authorId = idOf(await db.insert(authors).values({ name, key: sql`author_key(${name})` })
      .onConflictDoUpdate({ target: authors.key, set: { name } }).returning({ id: authors.id }))
    await db.insert(workAuthors).values({ workId, authorId, place })
  }
  return workId
}

type NewBook = Partial<typeof userBooks.$inferInsert> & { title?: string, work?: NewWork }

/** Adds a book to a reader's library and returns its id. Its status is `read` by default. */
export async function addBook(db: Db, reader: { id: string }, { title, work, ...columns }: NewBook = {}) {
  const workId = columns.workId ?? await addWork(db, title ?? 'The Quiet Harbour', work)
  return idOf(await db.insert(userBooks)
    .values({ userId: reader.id, status: 'read', addedOn: '2025-01-01', ...columns, workId })
    .returning({ id: userBooks.id }))
}
