import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { localToday, makeDemo } from '../demo/index.ts'
import { databaseVersion, hashFolder } from './version.ts'

const home = 'data-demo'

/** Returns the folder with today's original demo data. Copy it, since no server may change it. */
export function demoTemplateFolder(): Promise<string> {
  return todays('fresh', async folder => {
    // Starting with an empty database saves half the time.
    const empty = await emptyDatabaseFolder()
    if (existsSync(empty)) await cp(empty, folder, { recursive: true })
    await makeDemo(folder)
  })
}

/** Returns the folder of `npm run demo`. Changes are kept until the next day, when the demo data is created again. */
export function playgroundDemoFolder(): Promise<string> {
  return todays('kept', async folder => cp(await demoTemplateFolder(), folder, { recursive: true }))
}

/** Folder in which the first run for guests saves its empty database for later runs. */
export const emptyDatabaseFolder = async () =>
  join('shots', `.data-${await databaseVersion()}-${await hashFolder('server/books/starter')}`)

async function todays(name: string, make: (folder: string) => Promise<void>): Promise<string> {
  const versions = await Promise.all([databaseVersion(), hashFolder('scripts/demo'), hashFolder('art/covers', '.jpg')])
  const folder = join(home, [name, localToday(), ...versions].join('-'))
  if (existsSync(folder)) return folder

  await mkdir(home, { recursive: true })
  const unfinished = await mkdtemp(join(home, 'making-'))
  await make(unfinished)
  // Another process may have created it meanwhile.
  await rename(unfinished, folder).catch(() => rm(unfinished, { recursive: true, force: true }))
  const older = (await readdir(home)).filter(each => each.startsWith(`${name}-`) && !folder.endsWith(each))
  for (const each of older) await rm(join(home, each), { recursive: true, force: true })
  return folder
}
