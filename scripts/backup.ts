// Writes all of Ruvo's data to one file.
import { existsSync, rmSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { fileTimestamp } from '../server/clock.ts'
import { DumpFileError, writeDump } from '../server/db/dump.ts'
import { openDatabase } from '../server/db/index.ts'
import { describeDataLocation, readFileArgument, runDataCommand } from './support/command.ts'

const fileArgument = readFileArgument('Usage: npm run backup [-- FILE]')

await runDataCommand(async config => {
  const file = fileArgument ?? `ruvo-${fileTimestamp()}.backup`
  // An earlier backup with the same name is replaced only when the new one is complete.
  const unfinishedFile = `${file}.unfinished`
  // Clean up after an interruption, too.
  process.once('exit', () => { if (existsSync(unfinishedFile)) rmSync(unfinishedFile) })
  const database = await openDatabase({ url: config.databaseUrl, folder: join(config.dataDir, 'db') })
  try {
    await writeDump(database, unfinishedFile)
    await rename(unfinishedFile, file).catch(error => { throw new DumpFileError(file, error) })
  } finally {
    await database.close()
  }
  console.log(`Saved all data from ${describeDataLocation(config)} to ${file}. Keep this file private, since it isn't encrypted.`)
})
