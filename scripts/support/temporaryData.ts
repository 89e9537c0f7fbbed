import { existsSync } from 'node:fs'
import { cp, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { emptyDatabaseFolder, demoTemplateFolder } from './demoData.ts'

interface PreparedData {
  folder: string
  /** To be called when the server has stopped. */
  discard: () => Promise<void>
}

/** A data folder of one's own within a moment: making a database takes seconds, copying one doesn't. */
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

/** The first run leaves its database to the next ones, until there is a newer version. */
async function keepAsModel(folder: string, model: string) {
  const older = (await readdir('shots')).filter(name => name.startsWith('.data-'))
  await cp(folder, `${model}-${process.pid}`, { recursive: true })
  await rename(`${model}-${process.pid}`, model)
  for (const name of older) await rm(join('shots', name), { recursive: true, force: true })
}
