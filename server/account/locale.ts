import { AsyncLocalStorage } from 'node:async_hooks'
import { sql, type SQL } from 'drizzle-orm'
import type { Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, type Db } from '../db'

/** The reader whose request is being handled, with the language of the response. */
export const requestingReader = new AsyncLocalStorage<{ id: Id, locale: Locale | null } | null>()

/**
 * The language in which a reader sees titles, for use in queries. The stored language may be that of another device, so
 * the language of the request takes precedence.
 */
export function localeOf(reader: Id | null): SQL {
  const requester = requestingReader.getStore()
  return requester?.id === reader ? sql`${requester.locale}::text` : sql`locale_of(${reader}::uuid)`
}

/** The language for emails: the one that a reader has chosen, or else that of the device that last started Ruvo. */
export async function loadLocale(db: Db, reader: Id): Promise<Locale | null> {
  return (await firstRow<{ locale: Locale | null }>(db, sql`select locale_of(${reader}) as locale`))?.locale ?? null
}
