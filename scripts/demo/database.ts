import { join } from 'node:path'
import { loadStarterCatalogue } from '../../server/books/starter'
import { openDatabase, type Db } from '../../server/db'
import { vacuumTables } from '../../server/db/maintenance'
import { migrate } from '../../server/db/migrate'
import { rankBestsellers } from '../../server/discover/bestsellers'

/** Creates a database in an empty folder, with the starter catalogue and whatever `addData` adds. */
export async function createDatabase(folder: string, addData: (db: Db) => Promise<void>) {
  const database = await openDatabase({ folder: join(folder, 'db') })
  await migrate(database)
  await loadStarterCatalogue(database.db)
  await addData(database.db)
  await rankBestsellers(database)
  await vacuumTables({ db: database.db, config: {} })
  await database.close()
}
