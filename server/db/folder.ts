import { existsSync, fsyncSync, readdirSync } from 'node:fs'
import { chmod, open, readdir, readFile, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { now } from '../clock'
import { inheritFolderOwner, makeFolder } from '../fileOwner'
import { renewFolderLocks } from './lockFile'

/** The major version in the package, which a test checks. It can't open the folders of other versions. */
export const postgresVersion = '19'

/** Prepares a folder for opening, also after a power cut. The caller must hold the folder's lock. */
export async function prepareFolder(folder: string) {
  await swapInRestoredFolder(folder)
  if (isEmpty(folder)) await createDatabase(folder)
  await requireSameVersion(folder)
  await restrictToOwner(folder)
  // A killed server leaves this file behind. If it is empty, as after a power cut, PostgreSQL refuses to start.
  await rm(join(folder, 'postmaster.pid'), { force: true })
  // The folder may have been copied here just now, without being synced to disk.
  await syncFiles(folder)
}

const isEmpty = (folder: string) => !existsSync(folder) || !readdirSync(folder).length

/** Creates the database in a temporary folder, since an incomplete one could never start, and then renames it. */
async function createDatabase(folder: string) {
  const unfinished = `${folder}-unfinished`
  await rm(unfinished, { recursive: true, force: true })
  await restrictToOwner(unfinished)
  const client = await PGlite.create({ fs: new DurableFiles(unfinished) })
  await client.close()
  await syncFiles(unfinished)
  await rename(unfinished, folder)
  await syncPath(dirname(folder), true)
}

/** The folder of a completely restored database, until it replaces the current one. */
export const restoredFolder = (folder: string) => `${folder}-restored`

/**
 * Replaces the current database with a restored one, and returns the new path of the replaced folder. Every start calls
 * this, too, to finish an interrupted replacement.
 */
export async function swapInRestoredFolder(folder: string): Promise<string | null> {
  if (!existsSync(restoredFolder(folder))) return null
  const replacedFolder = isEmpty(folder) ? null : `${folder}-until-${now().toISOString().slice(0, 19).replaceAll(':', '-')}`
  if (replacedFolder) await rename(folder, replacedFolder)
  await rename(restoredFolder(folder), folder)
  await syncPath(dirname(folder), true)
  return replacedFolder
}

/** Closes the folder to other users, since the package creates files that everybody can read and write. */
async function restrictToOwner(folder: string) {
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
    emscriptenOpts.preRun?.push(module => {
      const files = module.NODEFS as unknown as NodeFiles
      const { tryFSOperation } = files
      files.tryFSOperation = work => tryFSOperation(() => {
        renewFolderLocks()
        try {
          return work()
        } catch (error) {
          this.exitIfDiskFull(error)
          throw error
        }
      })
      const { mknod } = files.node_ops
      files.node_ops.mknod = (...args) => {
        const node = mknod(...args)
        inheritFolderOwner(files.realPath(node))
        return node
      }
      files.stream_ops.fsync = ({ nfd }) => files.tryFSOperation(() => fsyncSync(nfd))
    })
    return { emscriptenOpts }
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
async function syncFiles(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  await Promise.all(Array.from({ length: 16 }, async () => {
    for (let entry = entries.pop(); entry; entry = entries.pop()) {
      await syncPath(join(entry.parentPath, entry.name), entry.isDirectory())
    }
  }))
}

async function syncPath(path: string, isFolder: boolean) {
  if (isFolder && process.platform === 'win32') return // Windows can't sync folders.
  const file = await open(path, isFolder ? 'r' : 'r+')
  await file.sync().finally(() => file.close())
}
