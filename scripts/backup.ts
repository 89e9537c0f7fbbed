// `npm run backup` writes everything that Ruvo holds to one file; `npm run backup -- FILE` names it.
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DumpFileError, writeDump } from '../server/db/dump.ts'
import { openDatabase } from '../server/db/index.ts'
import { runDataCommand } from './support/command.ts'

await runDataCommand(async ({ databaseUrl, dataDir }) => {
  const file = process.argv[2] ?? `ruvo-${new Date().toISOString().slice(0, 10)}.backup`
  // An earlier file of that name stays until this one is whole.
  const unfinished = `${file}.unfinished`
  const database = await openDatabase({ url: databaseUrl, folder: join(dataDir, 'db') })
  try {
    await writeDump(database, unfinished)
    await rename(unfinished, file).catch(error => { throw new DumpFileError(file, error) })
  } finally {
    await rm(unfinished, { force: true }).catch(() => {}) // Why there is none has been told.
    await database.close()
  }
  console.log(`Everything is in ${file}. Keep it where nobody else can read it.`)
})
