import { sql } from 'drizzle-orm'
import type { Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, type Db } from '../db'

/** The language that a reader has chosen, or else that of their device. In queries, use `locale_of(users.id)`. */
export async function loadLocale(db: Db, reader: Id): Promise<Locale | null> {
  return (await firstRow<{ locale: Locale | null }>(db, sql`select locale_of(${reader}) as locale`))?.locale ?? null
}
