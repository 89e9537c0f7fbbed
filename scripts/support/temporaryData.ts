import { existsSync } from 'node:fs'
import { cp, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { emptyDatabaseFolder, demoTemplateFolder } from './demoData.ts'

interface PreparedData {
  folder: string
  /** Deletes the folder. Call it after the server has stopped. */
  discard: () => Promise<void>
}

/** Creates a temporary data folder as a copy, since creating a database takes seconds. */
export async function createTemporaryData({ demo }: { demo: boolean }): Promise<PreparedData> {
  const model = await (demo ? demoTemplateFolder() : emptyDatabaseFolder())
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-data-'))
  if (existsSync(model)) await cp(model, folder, { recursive: true })
  return {
    folder,
    async discard() {
      if (!existsSync(model)) await keepAsModel(folder, model)
      await rm(folder, { recursive: true, force: true })
    },
  }
}

/** Saves the database of the first run as a template for later runs, and deletes older templates. */
async function keepAsModel(folder: string, model: string) {
  const older = (await readdir('shots')).filter(name => name.startsWith('.data-'))
  await cp(folder, `${model}-${process.pid}`, { recursive: true })
  await rename(`${model}-${process.pid}`, model)
  for (const name of older) await rm(join('shots', name), { recursive: true, force: true })
}
