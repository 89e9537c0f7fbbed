/*
 * Reads and changes the display settings of a reader's bookcase. Both functions return the
 * complete settings, so a client that changes one gets the others too.
 */
import { sql } from 'drizzle-orm'
import type { Id, ShelfSettings } from '@contract/records'
import { queryJson, type Db, type JsonText } from '../db'
import { readerSettings } from '../db/schema'
import { writeSettings } from '../db/write'
import { requireFound } from '../http/errors'
import { jsonObject } from '../records/jsonObject'

const settingsRecord = jsonObject<ShelfSettings>({
  sort: readerSettings.shelfSort,
  caseOrder: readerSettings.caseOrder,
  display: readerSettings.shelfDisplay,
  showStats: readerSettings.showStats,
  showDecor: readerSettings.showDecor,
  skin: readerSettings.skin,
})

export async function loadShelfSettings(db: Db, reader: Id): Promise<JsonText<ShelfSettings>> {
  return requireFound(await queryJson<ShelfSettings>(db, sql`
    select ${settingsRecord} from reader_settings where user_id = ${reader}`))
}

export async function changeShelfSettings(db: Db, reader: Id, change: Partial<ShelfSettings>) {
  // Only these two have other names in the contract than in `writeSettings`; the rest pass through
  // unchanged. One that is absent from the change is handed on as undefined.
  const { sort: shelfSort, display: shelfDisplay, ...otherSettings } = change
  await writeSettings(db, reader, { shelfSort, shelfDisplay, ...otherSettings })
  return loadShelfSettings(db, reader)
}
