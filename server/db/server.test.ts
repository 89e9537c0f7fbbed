/*
 * Tests behaviour that depends on a real PostgreSQL server, and skips everything unless
 * `TEST_DATABASE_URL` is set. The first two tests open their own connections and change settings
 * or databases that outlive a connection, so they undo this in `finally`. The others share one
 * server and force writes to overlap.
 */
import { eq, sql, type SQL } from 'drizzle-orm'
import { describe, expect, it, test } from 'vitest'
import { markForErasure, restoreAccount } from '../account/erasure'
import { rateQuickly } from '../discover/feedback'
import { addBook, addWork, useServer } from '../testing'
import { migrate } from './migrate'
import { userBooks, workRatings, works } from './schema'
import { firstRow, openDatabase } from './index'

const url = process.env.TEST_DATABASE_URL

test.runIf(url)('returns dates in ISO format, even if the server uses another one by default', async () => {
  // Each query opens a new connection, because `alter role` only affects sessions that start
  // later.
  const runQuery = async (query: SQL) => {
    const database = await openDatabase({ url })
    return firstRow(database.db, query).finally(() => database.close())
  }
  await runQuery(sql`alter role current_user set datestyle = 'German'`)
  // With the German style, the text would be 04.03.2025. The reset runs even if the query fails,
  // so later sessions don't inherit the style.
  const day = runQuery(sql`select date '2025-03-04'::text as day`).finally(() => runQuery(sql`alter role current_user reset datestyle`))
  expect(await day).toEqual({ day: '2025-03-04' })
})

test.runIf(url)('rejects an empty database whose locale only knows A to Z, and leaves it unchanged', async () => {
  const address = new URL(url ?? '')
  address.pathname = `/ruvo_test_letters_${process.pid}`
  const name = sql.identifier(address.pathname.slice(1))
  const server = await openDatabase({ url })
  // PostgreSQL accepts a locale that differs from the template's only with `template0`.
  await server.db.execute(sql`create database ${name} template template0 encoding 'UTF8' locale 'C'`)
  const database = await openDatabase({ url: address.href })
  try {
    await expect(migrate(database)).rejects.toThrow('--locale=C.UTF-8')
    // A select without columns still returns a row for each table, so undefined means that there
    // are none.
    expect(await firstRow(database.db, sql`select from pg_tables where schemaname = 'public'`)).toBeUndefined()
  } finally {
    // A database can't be dropped while connections to it are open, nor from within itself.
    await database.close()
    await server.db.execute(sql`drop database ${name}`)
    await server.close()
  }
})

// The embedded database runs one transaction at a time.
describe.runIf(url)('concurrent writes on a PostgreSQL server', () => {
  const server = useServer()

  it('a book gets the page count of its work even if both are written at the same time', async () => {
    const ada = await server.reader('ada')
    const workId = await addWork(server.db, 'Tide')
    const setPages = () => server.db.update(works).set({ pages: 300 }).where(eq(works.id, workId))
    let pageUpdate: PromiseLike<unknown> | undefined
    const id = await server.db.transaction(async tx => {
      const added = await addBook(tx, ada, { workId })
      // Drizzle queries start only when `then` is called. Awaiting the update here could hang, as
      // it may wait for a lock that this transaction holds until it commits.
      pageUpdate = setPages().then()
      await tx.execute(sql`select pg_sleep(0.2)`)
      return added
    })
    await pageUpdate
    const [book] = await server.db.select().from(userBooks).where(eq(userBooks.id, id))
    expect(book?.totalPages).toBe(300)
  })

  // Each transaction locks one book, sleeps, then wants the book that the other holds. PostgreSQL
  // aborts one of them, so both succeed only if `transaction` runs it again. Two transactions with
  // two books each add up to 4 pages.
  it('two transactions both succeed after a deadlock', async () => {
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

  it('writes succeed again after the database has closed all connections', async () => {
    const write = () => server.db.transaction(tx => tx.execute(sql`select 1`))
    const restart = () => server.db.execute(sql`
      select count(pg_terminate_backend(pid)) from pg_stat_activity
      where datname = current_database() and pid <> pg_backend_pid()`)
    // Writes may fail while connections are being closed, hence `allSettled`. Only the write after
    // the loop has to succeed.
    for (let time = 0; time < 15; time++) await Promise.allSettled([restart(), ...Array.from({ length: 20 }, write)])
    await write()
  })

  it('keeps all ratings if an account is deleted and restored while another device rates books', async () => {
    const ada = await server.reader('ada')
    const ids = await Promise.all(['Tide', 'Ebb', 'Flood'].map(title => addWork(server.db, title)))
    // Each round finishes before the next, so ratings overlap with one change at a time. The last
    // change restores the account, so the three works must end with one counted rating each,
    // despite twelve calls.
    for (const change of [markForErasure, restoreAccount, markForErasure, restoreAccount]) {
      await Promise.all([...ids.map(id => rateQuickly(server.db, ada.id, id, 4)), change(server.db, ada.id)])
    }
    expect(await server.db.$count(workRatings, eq(workRatings.counts, true))).toBe(3)
  })
})
