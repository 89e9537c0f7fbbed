import type { SQL } from 'drizzle-orm'
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { openEmbedded } from './embedded'
import { openServer } from './server'

interface Result<Row> { rows: Row[] }

interface Rows extends PgQueryResultHKT {
  type: Result<this['row']>
}

/**
 * The one door to the data, the same for the embedded database and a server. A transaction is one too, so that every
 * function can take either. Inside `db.transaction(async tx => ...)` only `tx` may be used.
 */
export type Db = PgDatabase<Rows, Record<string, never>>

export interface Database {
  db: Db
  /** Hears what any server on this database sends. `onGap` tells that something may have been missed. */
  listen: (channel: string, onPayload: (payload: string) => void, onGap: () => void) => Promise<void>
  close: () => Promise<void>
}

export interface DatabaseLocation {
  /** The address of a PostgreSQL server; without one the data stand in `folder`. */
  url?: string
  /** Left out: in memory. */
  folder?: string
}

export function openDatabase({ url, folder }: DatabaseLocation): Promise<Database> {
  return url ? openServer(url) : openEmbedded({ folder })
}

/** The rows of a query in plain SQL. Moments arrive as the database writes them: use `instant()` for answers. */
export async function rows<T extends object>(db: Db, query: SQL): Promise<T[]> {
  return (await db.execute<T & Record<string, unknown>>(query)).rows
}

export async function firstRow<T extends object>(db: Db, query: SQL): Promise<T | undefined> {
  return (await rows<T>(db, query))[0]
}

export { isUniqueViolation, dataExceptionCode } from './errors'
export { JsonText, queryJsonList, queryJson, sqlArray } from './json'
