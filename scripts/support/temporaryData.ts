import { existsSync } from 'node:fs'
import { cp, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { emptyDatabaseFolder, demoTemplateFolder } from './demoData.ts'

interface PreparedData {
  folder: string
  /** Call this after the server has stopped. */
  keepAsTemplateOrDelete: () => Promise<void>
}

/** Creates a temporary data folder by copying a template, since creating a database takes seconds. */
export async function createTemporaryData({ demo }: { demo: boolean }): Promise<PreparedData> {
  const template = await (demo ? demoTemplateFolder() : emptyDatabaseFolder())
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-data-'))
  if (existsSync(template)) await cp(template, folder, { recursive: true })
  return {
    folder,
    async keepAsTemplateOrDelete() {
      const isTemplateMissing = !existsSync(template)
      if (isTemplateMissing) await moveToTemplates(folder, template)
      else await deleteFolder(folder)
    },
  }
}

const deleteFolder = (folder: string) => rm(folder, { recursive: true, force: true })

/** Keeps the database of the first run as a template for later runs, and deletes older templates. */
async function moveToTemplates(folder: string, template: string) {
  const olderTemplates = (await readdir('shots')).filter(name => name.startsWith('.data-'))
  const unfinishedFolder = `${template}-${process.pid}`
  await cp(folder, unfinishedFolder, { recursive: true })
  await rename(unfinishedFolder, template)
  await deleteFolder(folder)
  for (const name of olderTemplates) await deleteFolder(join('shots', name))
}
