// Replaces all of Ruvo's data with that of a backup.
import { existsSync, rmSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { isDump, readDump } from '../server/db/dump.ts'
import { restoredFolder, swapInRestoredFolder } from '../server/db/folder.ts'
import { openDatabase, type DatabaseLocation } from '../server/db/index.ts'
import { vacuumTables } from '../server/db/maintenance.ts'
import { describeDataLocation, exitWithError, readFileArgument, runDataCommand } from './support/command.ts'

const usage = 'Usage: npm run restore -- FILE'
/**
 * Without an argument, the usage goes to the error output and the exit code is 1, while `--help`
 * has already ended the process with 0.
 */
const dumpFile = readFileArgument(usage) ?? exitWithError(usage)
if (!existsSync(dumpFile)) exitWithError(`The file ${dumpFile} doesn't exist.`)
if (!await isDump(dumpFile)) exitWithError(`${dumpFile} isn't a complete backup of Ruvo.`)

await runDataCommand(async config => {
  const { databaseUrl, dataDir } = config
  // Only the folder variant returns a path. With a database URL this is undefined, so no earlier
  // folder is announced.
  const earlierFolder = databaseUrl ? await restoreInto({ url: databaseUrl }) : await restoreFolder(join(dataDir, 'db'))
  console.log(`Restored the data from ${dumpFile} into ${describeDataLocation(config)}.`)
  if (earlierFolder) console.log(`Your earlier data is in ${earlierFolder}. Delete it when you no longer need it.`)
})

/** Replaces the database folder once the restored one is complete. Returns the new path of the earlier one. */
async function restoreFolder(folder: string) {
  const unfinishedFolder = `${folder}-restoring`
  const finishedFolder = restoredFolder(folder)
  const deleteFolder = (path: string) => rmSync(path, { recursive: true, force: true })
  // An interrupted run may have left a partial folder here, and the restore has to start from
  // nothing.
  deleteFolder(unfinishedFolder)
  // Clean up after an interruption or a full disk, too.
  process.once('exit', () => deleteFolder(unfinishedFolder))
  await restoreInto({ folder: unfinishedFolder })
  // A folder can't be renamed onto one that has files in it, so a leftover from an earlier restore
  // has to go first.
  deleteFolder(finishedFolder)
  await rename(unfinishedFolder, finishedFolder)
  return swapInRestoredFolder(folder)
}

async function restoreInto(location: DatabaseLocation) {
  // The database is closed even if reading the dump fails, and before restoreFolder() renames the
  // folder that it uses.
  const database = await openDatabase(location)
  try {
    await readDump(database, dumpFile)
    await vacuumTables({ db: database.db, config: { databaseUrl: location.url } })
  } finally {
    await database.close()
  }
}
