// `npm run restore -- FILE` puts what `npm run backup` has written in the place of what is there.
import { existsSync, rmSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { isDump, readDump } from '../server/db/dump.ts'
import { restoredFolder, swapInRestoredFolder } from '../server/db/folder.ts'
import { openDatabase, type DatabaseLocation } from '../server/db/index.ts'
import { vacuumTables } from '../server/db/maintenance.ts'
import { runDataCommand, exitWithError } from './support/command.ts'

const file = process.argv[2] ?? exitWithError('Which backup? npm run restore -- FILE')
if (!existsSync(file)) exitWithError(`There is no file ${file}.`)
if (!await isDump(file)) exitWithError(`${file} is no backup of Ruvo, or only a part of one.`)

await runDataCommand(async ({ databaseUrl, dataDir }) => {
  const earlier = databaseUrl ? await fill({ url: databaseUrl }) : await replace(join(dataDir, 'db'))
  console.log(`Ruvo holds what is in ${file}.`)
  if (earlier) console.log(`What was there before is in ${earlier}. Delete it once you miss nothing.`)
})

/** The earlier database stays where it is until the restored one is whole. */
async function replace(folder: string) {
  const unfinished = `${folder}-restoring`
  const clear = (left: string) => rmSync(left, { recursive: true, force: true })
  clear(unfinished)
  // Also when it is broken off, or the disk is full.
  process.once('exit', () => clear(unfinished))
  await fill({ folder: unfinished })
  clear(restoredFolder(folder))
  await rename(unfinished, restoredFolder(folder))
  return swapInRestoredFolder(folder)
}

async function fill(place: DatabaseLocation) {
  const database = await openDatabase(place)
  try {
    await readDump(database, file)
    await vacuumTables({ db: database.db, config: { databaseUrl: place.url } })
  } finally {
    await database.close()
  }
}
