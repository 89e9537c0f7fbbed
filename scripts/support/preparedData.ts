import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdtemp, readFile, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { freshDemo } from './demoData.ts'

export interface PreparedData {
  folder: string
  /** To be called when the server has stopped. */
  discard: () => Promise<void>
}

/** A data folder of one's own within a moment: making a database takes seconds, copying one doesn't. */
export async function preparedData({ demo }: { demo: boolean }): Promise<PreparedData> {
  const model = demo ? await freshDemo() : join('shots', `.data-${await databaseVersion()}`)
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

export async function databaseVersion(): Promise<string> {
  const hash = createHash('sha256')
  const files = await readdir('server/db', { recursive: true, withFileTypes: true })
  for (const file of files.filter(entry => entry.name.endsWith('.sql'))) {
    hash.update(await readFile(join(file.parentPath, file.name)))
  }
  return hash.digest('hex').slice(0, 12)
}
