import { existsSync, fsyncSync, readdirSync } from 'node:fs'
import { chmod, open, readdir, readFile, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { fileTimestamp } from '../clock'
import { inheritFolderOwner, makeFolder } from '../fileOwner'
import { limitConcurrency } from '../limitConcurrency'
import { renewFolderLocks } from './lockFile'

/** PostgreSQL's major version in PGlite, which can't open the folders of other versions. A test checks this number. */
export const postgresVersion = '19'

/** Prepares a folder for opening, also after a power cut. The caller must hold the folder's lock. */
export async function prepareFolder(folder: string) {
  await swapInRestoredFolder(folder)
  if (isEmpty(folder)) await createDatabase(folder)
  await requireSameVersion(folder)
  await makePrivateFolder(folder)
  // A killed server leaves this file behind. If it is empty, as after a power cut, PostgreSQL refuses to start.
  await rm(join(folder, 'postmaster.pid'), { force: true })
  // The folder may have been copied here just now, without being synced to disk.
  await syncFolderContents(folder)
}

const isEmpty = (folder: string) => !existsSync(folder) || !readdirSync(folder).length

/** Creates the database in a temporary folder, since an incomplete one could never start, and then renames it. */
async function createDatabase(folder: string) {
  const temporaryFolder = `${folder}-unfinished`
  await rm(temporaryFolder, { recursive: true, force: true })
  await makePrivateFolder(temporaryFolder)
  const newDatabase = await PGlite.create({ fs: new DurableFiles(temporaryFolder) })
  await newDatabase.close()
  await syncFolderContents(temporaryFolder)
  await rename(temporaryFolder, folder)
  await syncFolder(dirname(folder))
}

/** The folder of a completely restored database, until it replaces the current one. */
export const restoredFolder = (folder: string) => `${folder}-restored`

/**
 * Replaces the current database with a restored one, and returns the new path of the replaced folder. Every start calls
 * this, too, to finish an interrupted replacement.
 */
export async function swapInRestoredFolder(folder: string): Promise<string | null> {
  if (!existsSync(restoredFolder(folder))) return null
  const replacedFolder = isEmpty(folder) ? null : `${folder}-until-${fileTimestamp()}`
  if (replacedFolder) await rename(folder, replacedFolder)
  await rename(restoredFolder(folder), folder)
  await syncFolder(dirname(folder))
  return replacedFolder
}

/** Only the owner may open the folder, since the package creates files in it that everybody can read and write. */
async function makePrivateFolder(folder: string) {
  makeFolder(folder)
  await chmod(folder, 0o700)
}

async function requireSameVersion(folder: string) {
  const version = (await readFile(join(folder, 'PG_VERSION'), 'utf8').catch(() => '')).trim()
  if (!version) throw damagedDatabaseError(folder, 'PG_VERSION is empty')
  if (version === postgresVersion) return
  throw new Error(`The database in ${folder} is one of PostgreSQL ${version}, and this Ruvo brings ${postgresVersion}. `
    + 'Run `npm run backup` with the Ruvo that you had before, and `npm run restore -- FILE` with this one.')
}

/** `logLine` is the reason from PostgreSQL's log, and may be empty. */
export function damagedDatabaseError(folder: string, logLine: string): Error {
  const reason = logLine.replace(/.*(FATAL|PANIC): */, '')
  return new Error(`The database in ${folder} is damaged${reason && ` (${reason})`}. Take in your last backup: npm run restore -- FILE`)
}

/** Files that are synced to disk when the database requests it. The package's own files ignore this. */
export class DurableFiles extends NodeFS {
  override async init(...input: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(...input)
    emscriptenOpts.preRun?.push(module => this.extendFileOperations(module.NODEFS as unknown as NodeFiles))
    return { emscriptenOpts }
  }

  private extendFileOperations(files: NodeFiles) {
    const { tryFSOperation, node_ops: { mknod } } = files
    files.tryFSOperation = work => tryFSOperation(() => {
      renewFolderLocks()
      try {
        return work()
      } catch (error) {
        this.exitIfDiskFull(error)
        throw error
      }
    })
    files.node_ops.mknod = (...args) => {
      const node = mknod(...args)
      inheritFolderOwner(files.realPath(node))
      return node
    }
    files.stream_ops.fsync = ({ nfd }) => files.tryFSOperation(() => fsyncSync(nfd))
  }

  /** Ends the process if the disk is full, since the database would retry forever and never respond again. */
  private exitIfDiskFull(error: unknown) {
    if (!['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '')) return
    console.error(`The disk with the folder ${this.rootDir} is full. Ruvo ends; what it has answered is kept.`)
    process.exit(1)
  }
}

interface NodeFiles {
  /** `mknod` creates files and folders. */
  node_ops: { mknod: (...args: unknown[]) => object }
  realPath: (node: object) => string
  stream_ops: { fsync?: (stream: { nfd: number }) => void }
  /** Wraps every file operation and converts its errors for the database. */
  tryFSOperation: <T>(work: () => T) => T
}

/** Syncs 16 files at a time, which is much faster than one after another. */
async function syncFolderContents(folder: string) {
  const syncAtOnce = limitConcurrency(16)
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  await Promise.all(entries.map(entry => syncAtOnce(async () => {
    const path = join(entry.parentPath, entry.name)
    await (entry.isDirectory() ? syncFolder(path) : syncPath(path, 'r+'))
  })))
}

async function syncFolder(folder: string) {
  if (process.platform === 'win32') return // Windows can't sync folders.
  await syncPath(folder, 'r')
}

async function syncPath(path: string, openFlag: 'r' | 'r+') {
  const file = await open(path, openFlag)
  await file.sync().finally(() => file.close())
}
