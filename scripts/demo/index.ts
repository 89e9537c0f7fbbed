import { join } from 'node:path'
import { pad } from '@contract/days'
import type { Day } from '@contract/records'
import { loadStarterCatalogue } from '../../server/books/starter'
import { openDatabase } from '../../server/db'
import { migrate } from '../../server/db/migrate'
import { fillLibrary } from './library'
import { addPerson } from './people'
import { readers } from './readers'
import { addInventedBooks, Catalogue } from './works'

/** The day on the calendar of this machine. */
export function localToday(now = new Date()): Day {
  return `${now.getFullYear()}-${pad(now.getMonth() + 1)}-${pad(now.getDate())}`
}

/** Makes a database in which people have been reading for years, up to this morning. */
export async function makeDemo(folder: string) {
  const database = await openDatabase({ folder: join(folder, 'db') })
  await migrate(database)
  await loadStarterCatalogue(database.db)
  const today = localToday()
  await database.db.transaction(async tx => {
    await addInventedBooks(tx)
    const catalogue = await Catalogue.read(tx)
    for (const reader of readers) {
      const id = await addPerson(tx, reader, today)
      const rule = { day: '0001-01-01', threshold: 'goal', dailyGoalMinutes: 20, freezes: true } as const
      await fillLibrary(tx, { id, reader, rule }, catalogue, today)
    }
  })
  await database.close()
}
