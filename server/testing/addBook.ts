import { sql } from 'drizzle-orm'
import type { Db } from '../db'
import { authors, userBooks, workAuthors, works } from '../db/schema'

type NewWork = Partial<typeof works.$inferInsert> & { authors?: string[] }

/** Adds a work to the catalogue and returns its id. */
export async function addWork(db: Db, title: string, { authors: names = ['Mara Linden'], ...columns }: NewWork = {}) {
  const [work] = await db.insert(works).values({ title, ...columns }).returning({ id: works.id })
  if (!work) throw new Error('An insert without a row.')
  for (const [index, name] of names.entries()) {
    const [author] = await db.insert(authors).values({ name, key: sql`author_key(${name})` })
      .onConflictDoUpdate({ target: authors.key, set: { name } }).returning({ id: authors.id })
    if (author) await db.insert(workAuthors).values({ workId: work.id, authorId: author.id, place: index })
  }
  return work.id
}

type NewBook = Partial<typeof userBooks.$inferInsert> & { title?: string, work?: NewWork }

/** Adds a book to a reader's library and returns its id. Its status is `read` by default. */
export async function addBook(db: Db, reader: { id: string }, { title, work, ...columns }: NewBook = {}) {
  const workId = columns.workId ?? await addWork(db, title ?? 'The Quiet Harbour', work)
  const [book] = await db.insert(userBooks)
    .values({ userId: reader.id, status: 'read', addedOn: '2025-01-01', ...columns, workId })
    .returning({ id: userBooks.id })
  if (!book) throw new Error('An insert without a row.')
  return book.id
}
