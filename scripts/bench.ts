import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { lockFolder } from '../server/db/folderLock.ts'
import { heaviestReader, createBenchmarkData, typicalReader } from './bench/data.ts'
import { measureReadRequests } from './bench/measure.ts'
import { databaseVersion } from './support/dataFolders.ts'

// Measures all read requests with 100,000 works and 200 readers.
// `npm run bench -- /home /library/:id` measures only these, and explains their slow queries.

const args = process.argv.slice(2)
const folder = `data-bench/${await databaseVersion()}`

if (args[0] === 'make') {
  await mkdir(`${folder}-new`, { recursive: true })
  await createBenchmarkData(`${folder}-new`)
  await rename(`${folder}-new`, folder)
} else {
  if (!await lockFolder('data-bench')) {
    console.error('Another benchmark is running. Wait until it has finished.')
    process.exit(1)
  }
  if (!existsSync(folder)) {
    console.log('Creating the data, which takes a few minutes the first time...')
    await rm('data-bench', { recursive: true, force: true })
    // Use a separate process, so that its memory isn't part of the measurement.
    const { status } = spawnSync(process.execPath, ['scripts/run.mjs', 'bench', 'make'], { stdio: 'inherit' })
    if (status !== 0) process.exit(1)
  }
  await measureReadRequests(folder, [typicalReader, heaviestReader], args)
  process.exit() // Timers of the server would keep this process running.
}
