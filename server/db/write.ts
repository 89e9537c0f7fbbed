import { eq } from 'drizzle-orm'
import type { Db } from './index'
import { readerSettings } from './schema'

type SettingsColumns = Partial<typeof readerSettings.$inferInsert>

/** Writes the columns that a change names, and only those: several changes of one row may be under way at once. */
export async function writeSettings(db: Db, userId: string, change: SettingsColumns) {
  if (!hasValues(change)) return
  await db.update(readerSettings).set(change).where(eq(readerSettings.userId, userId))
}

/** An update without any column is no SQL. */
export function hasValues(change: object): boolean {
  return Object.values(change).some(value => value !== undefined)
}
