import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readFile, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { localToday, makeDemo } from '../demo/index.ts'

const home = 'data-demo'

/** Today's demo readers as they were made. No server ever runs on them: take a copy. */
export function freshDemo(): Promise<string> {
  return todays('fresh', makeDemo)
}

/** The demo readers for playing with. What you change stays until tomorrow, when their days have moved on. */
export function keptDemo(): Promise<string> {
  return todays('kept', async folder => cp(await freshDemo(), folder, { recursive: true }))
}

async function todays(name: string, make: (folder: string) => Promise<void>): Promise<string> {
  const folder = join(home, `${name}-${localToday()}-${await version()}`)
  if (existsSync(folder)) return folder

  await mkdir(home, { recursive: true })
  const unfinished = await mkdtemp(join(home, 'making-'))
  await make(unfinished)
  // Another process may have been quicker.
  await rename(unfinished, folder).catch(() => rm(unfinished, { recursive: true, force: true }))
  const older = (await readdir(home)).filter(each => each.startsWith(`${name}-`) && !folder.endsWith(each))
  for (const each of older) await rm(join(home, each), { recursive: true, force: true })
  return folder
}

/** Changes with the tables, and with what is told of the readers. */
async function version(): Promise<string> {
  const hash = createHash('sha256')
  for (const folder of ['server/db', 'scripts/demo']) {
    const files = await readdir(folder, { recursive: true, withFileTypes: true })
    const sources = files.filter(file => file.isFile() && (folder === 'scripts/demo' || file.name.endsWith('.sql')))
    for (const file of sources) hash.update(await readFile(join(file.parentPath, file.name)))
  }
  return hash.digest('hex').slice(0, 8)
}
