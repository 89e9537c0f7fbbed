import { eq, sql } from 'drizzle-orm'
import { describe, expect, it } from 'vitest'
import { addBook, addWork, useServer } from '../testing'
import { userBooks, works } from './schema'
import { firstRow } from './index'

// The embedded database does one thing after the other.
describe.runIf(process.env.TEST_DATABASE_URL)('writes that meet on a PostgreSQL server', () => {
  const server = useServer()

  it('a book keeps the pages that its work learns while it is being added', async () => {
    const ada = await server.reader('ada')
    const workId = await addWork(server.db, 'Tide')
    const setPages = () => server.db.update(works).set({ pages: 300 }).where(eq(works.id, workId))
    let learning: PromiseLike<unknown> | undefined
    const id = await server.db.transaction(async tx => {
      const added = await addBook(tx, ada, { workId })
      learning = setPages().then()
      await tx.execute(sql`select pg_sleep(0.2)`)
      return added
    })
    await learning
    const [book] = await server.db.select().from(userBooks).where(eq(userBooks.id, id))
    expect(book?.totalPages).toBe(300)
  })

  it('two that wait for each other are both done', async () => {
    const ada = await server.reader('ada')
    const books = [await addBook(server.db, ada, { title: 'Tide' }), await addBook(server.db, ada, { title: 'Ebb' })]
    const readBoth = (ids: string[]) => server.db.transaction(async tx => {
      for (const id of ids) {
        await tx.execute(sql`update user_books set progress_page = progress_page + 1 where id = ${id}`)
        await tx.execute(sql`select pg_sleep(0.2)`)
      }
    })
    await Promise.all([readBoth(books), readBoth(books.toReversed())])
    expect(await firstRow(server.db, sql`select sum(progress_page)::int as pages from user_books`)).toEqual({ pages: 4 })
  })
})
