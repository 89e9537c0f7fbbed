import type { SQL } from 'drizzle-orm'
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { openEmbedded } from './embedded'
import { connectToServer } from './server'

interface Result<Row> { rows: Row[] }

interface Rows extends PgQueryResultHKT {
  type: Result<this['row']>
}

/**
 * A connection to the embedded database or to a server. Transactions have this type, too, so functions accept either.
 * Inside `db.transaction(async tx => ...)`, use only `tx`.
 */
export type Db = PgDatabase<Rows, Record<string, never>>

export interface Database {
  db: Db
  /** Receives what any server sends to a channel of this database. `onGap` reports that payloads may be missing. */
  listen: (channel: string, onPayload: (payload: string) => void, onGap: () => void) => Promise<void>
  close: () => Promise<void>
}

export interface DatabaseLocation {
  /** The URL of a PostgreSQL server. Without it, the embedded database is used. */
  url?: string
  /** The folder of the embedded database. Without it, the data is only kept in memory. */
  folder?: string
}

export function openDatabase({ url, folder }: DatabaseLocation): Promise<Database> {
  return url ? connectToServer(url) : openEmbedded({ folder })
}

/** Runs a query in plain SQL. Timestamps are texts in PostgreSQL's format; wrap them in `instant()` for responses. */
export async function rows<T extends object>(db: Db, query: SQL): Promise<T[]> {
  return (await db.execute<T & Record<string, unknown>>(query)).rows
}

export async function firstRow<T extends object>(db: Db, query: SQL): Promise<T | undefined> {
  return (await rows<T>(db, query))[0]
}

export { isUniqueViolation, dataExceptionCode } from './errors'
export { JsonText, queryJsonList, queryJson, sqlArray } from './json'
