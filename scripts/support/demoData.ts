import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { localToday, makeDemo } from '../demo/index.ts'
import { databaseVersion, hashFolder } from './version.ts'

const demoFolder = 'data-demo'

/** Returns the folder with today's original demo data. Copy it, since no server may change it. */
export function demoTemplateFolder(): Promise<string> {
  return createDailyFolder('fresh', async folder => {
    // Starting with an empty database saves half the time.
    const emptyDatabase = await emptyDatabaseFolder()
    if (existsSync(emptyDatabase)) await cp(emptyDatabase, folder, { recursive: true })
    await makeDemo(folder)
  })
}

/** Returns the folder of `npm run demo`. Changes are kept until the next day, when the demo data is created again. */
export function playgroundDemoFolder(): Promise<string> {
  return createDailyFolder('kept', async folder => cp(await demoTemplateFolder(), folder, { recursive: true }))
}

/** Returns the folder for an empty database, which the first run without demo data saves for later runs. */
export const emptyDatabaseFolder = async () =>
  join('shots', `.data-${await databaseVersion()}-${await hashFolder('server/books/starter')}`)

/** Returns the folder with this name for today and the current sources. Creating it deletes the older ones. */
async function createDailyFolder(name: string, fillFolder: (folder: string) => Promise<void>): Promise<string> {
  const versions = await Promise.all([databaseVersion(), hashFolder('scripts/demo'), hashFolder('art/covers', '.jpg')])
  const folder = join(demoFolder, [name, localToday(), ...versions].join('-'))
  if (existsSync(folder)) return folder

  await mkdir(demoFolder, { recursive: true })
  const unfinishedFolder = await mkdtemp(join(demoFolder, 'making-'))
  await fillFolder(unfinishedFolder)
  const discardUnfinished = () => rm(unfinishedFolder, { recursive: true, force: true })
  await rename(unfinishedFolder, folder).catch(discardUnfinished) // Another process has created the folder meanwhile.
  await deleteOlderFolders(name, basename(folder))
  return folder
}

async function deleteOlderFolders(name: string, latestFolder: string) {
  const olderFolders = (await readdir(demoFolder))
    .filter(folder => folder.startsWith(`${name}-`) && folder !== latestFolder)
  for (const folder of olderFolders) await rm(join(demoFolder, folder), { recursive: true, force: true })
}
