// Writes all of Ruvo's data to one file.
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DumpFileError, writeDump } from '../server/db/dump.ts'
import { openDatabase } from '../server/db/index.ts'
import { describeDataLocation, readFileArgument, runDataCommand } from './support/command.ts'

const fileArgument = readFileArgument('Usage: npm run backup [-- FILE]')

await runDataCommand(async config => {
  const file = fileArgument ?? `ruvo-${new Date().toISOString().slice(0, 10)}.backup`
  // An earlier backup with the same name is replaced only when the new one is complete.
  const unfinishedFile = `${file}.unfinished`
  const database = await openDatabase({ url: config.databaseUrl, folder: join(config.dataDir, 'db') })
  try {
    await writeDump(database, unfinishedFile)
    await rename(unfinishedFile, file).catch(error => { throw new DumpFileError(file, error) })
  } finally {
    await rm(unfinishedFile, { force: true }).catch(() => {}) // This mustn't hide an earlier error.
    await database.close()
  }
  console.log(`Saved all data from ${describeDataLocation(config)} to ${file}. Keep this file private, since it isn't encrypted.`)
})
