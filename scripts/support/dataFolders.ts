import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readFile, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { localToday, makeDemo } from '../demo/index.ts'

const demoFolder = 'data-demo'

/** Creates a temporary data folder by copying a template, since creating a database takes seconds. */
export async function createTemporaryData({ demo }: { demo: boolean }) {
  const template = await (demo ? demoTemplateFolder() : emptyDatabaseFolder())
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-data-'))
  if (existsSync(template)) await cp(template, folder, { recursive: true })
  return {
    folder,
    /** Deletes the folder, or keeps it as the template if there is none. Call this after the server has stopped. */
    cleanUp: () => existsSync(template) ? deleteFolder(folder) : moveToTemplates(folder, template),
  }
}

/** Returns the folder of `npm run demo`. Changes are kept until the next day, when the demo data is created again. */
export function playgroundDemoFolder(): Promise<string> {
  return createDailyFolder('kept', async folder => cp(await demoTemplateFolder(), folder, { recursive: true }))
}

/** Returns the folder with today's demo data. Start servers only on a copy, to keep the original unchanged. */
function demoTemplateFolder(): Promise<string> {
  return createDailyFolder('fresh', async folder => {
    // Starting with an empty database saves half the time.
    const emptyDatabase = await emptyDatabaseFolder()
    if (existsSync(emptyDatabase)) await cp(emptyDatabase, folder, { recursive: true })
    await makeDemo(folder)
  })
}

/** Returns the folder for an empty database, which the first run without demo data saves for later runs. */
const emptyDatabaseFolder = async () =>
  join('shots', `.data-${await databaseVersion()}-${await hashFolder('server/books/starter')}`)

/** Returns the folder with this name for today and the current sources. Creating it deletes the older ones. */
async function createDailyFolder(name: string, fillFolder: (folder: string) => Promise<void>): Promise<string> {
  const versions = await Promise.all([databaseVersion(), hashFolder('scripts/demo'), hashFolder('art/covers', '.jpg')])
  const folder = join(demoFolder, [name, localToday(), ...versions].join('-'))
  if (existsSync(folder)) return folder

  await mkdir(demoFolder, { recursive: true })
  const unfinishedFolder = await mkdtemp(join(demoFolder, 'making-'))
  await fillFolder(unfinishedFolder)
  // If another process has created the folder meanwhile, this one isn't needed.
  await rename(unfinishedFolder, folder).catch(() => deleteFolder(unfinishedFolder))
  await deleteOlderFolders(`${name}-`, folder)
  return folder
}

/** Keeps the database of the first run as a template for later runs, and deletes older templates. */
async function moveToTemplates(folder: string, template: string) {
  const unfinishedFolder = `${template}-${process.pid}`
  await cp(folder, unfinishedFolder, { recursive: true })
  await rename(unfinishedFolder, template)
  await deleteFolder(folder)
  await deleteOlderFolders('.data-', template)
}

async function deleteOlderFolders(prefix: string, latestFolder: string) {
  const parent = dirname(latestFolder)
  const olderNames = (await readdir(parent)).filter(name => name.startsWith(prefix) && name !== basename(latestFolder))
  for (const name of olderNames) await deleteFolder(join(parent, name))
}

const deleteFolder = (folder: string) => rm(folder, { recursive: true, force: true })

/** Returns a hash of all files in a folder, or only of those whose names end with `ending`. */
async function hashFolder(folder: string, ending = ''): Promise<string> {
  const hash = createHash('sha256')
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  for (const file of files.filter(file => file.isFile() && file.name.endsWith(ending))) {
    hash.update(await readFile(join(file.parentPath, file.name)))
  }
  return hash.digest('hex').slice(0, 12)
}

export const databaseVersion = () => hashFolder('server/db', '.sql')
