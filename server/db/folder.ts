import { existsSync, fsyncSync, readdirSync } from 'node:fs'
import { chmod, open, readdir, readFile, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { now } from '../clock'
import { inheritFolderOwner, makeFolder } from '../fileOwner'
import { renewFolderLocks } from './lockFile'

/** What the package brings: a test compares. Folders of other versions can't be opened with it. */
export const postgresVersion = '19'

/** Makes a folder ready to be opened, also after a power cut. Nobody else may be using it. */
export async function prepareFolder(folder: string) {
  await swapInRestoredFolder(folder)
  if (isEmpty(folder)) await createDatabase(folder)
  await requireSameVersion(folder)
  await restrictToOwner(folder)
  // Left by a server that was killed. Empty, as after a power cut, it would keep every later one from starting.
  await rm(join(folder, 'postmaster.pid'), { force: true })
  // It may be a copy that hasn't reached the disk yet.
  await syncFiles(folder)
}

const isEmpty = (folder: string) => !existsSync(folder) || !readdirSync(folder).length

/** A database that was ended while it was being made would never start: it gets its place once it is whole. */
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

/** Where a restored database stands once it is whole. */
export const restoredFolder = (folder: string) => `${folder}-restored`

/**
 * Gives a restored database its place, and answers where the earlier one has gone. Every start does it, too, so that it
 * may be cut off halfway.
 */
export async function swapInRestoredFolder(folder: string): Promise<string | null> {
  if (!existsSync(restoredFolder(folder))) return null
  const replacedFolder = isEmpty(folder) ? null : `${folder}-until-${now().toISOString().slice(0, 19).replaceAll(':', '-')}`
  if (replacedFolder) await rename(folder, replacedFolder)
  await rename(restoredFolder(folder), folder)
  await syncPath(dirname(folder), true)
  return replacedFolder
}

/** The files inside are made for anybody to read and write, so their folder lets nobody else in. */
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

/** `lastWords`: a line of the database's own log. */
export function damagedDatabaseError(folder: string, logLine: string): Error {
  const reason = logLine.replace(/.*(FATAL|PANIC): */, '')
  return new Error(`The database in ${folder} is damaged${reason && ` (${reason})`}. Take in your last backup: npm run restore -- FILE`)
}

/** Files that are on the disk once the database asks for it. Those of the package would be lost with the power. */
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

  /** Once its log couldn't be written, the database would turn in circles and never answer again. */
  private exitIfDiskFull(error: unknown) {
    if (!['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '')) return
    console.error(`The disk with the folder ${this.rootDir} is full. Ruvo ends; what it has answered is kept.`)
    process.exit(1)
  }
}

interface NodeFiles {
  /** Makes each file and folder. */
  node_ops: { mknod: (...args: unknown[]) => object }
  realPath: (node: object) => string
  stream_ops: { fsync?: (stream: { nfd: number }) => void }
  /** Does each thing with a file, and tells the database of a failure in its own way. */
  tryFSOperation: <T>(work: () => T) => T
}

/** Side by side, since the disk takes many at once in the time of a few. */
async function syncFiles(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  await Promise.all(Array.from({ length: 16 }, async () => {
    for (let entry = entries.pop(); entry; entry = entries.pop()) {
      await syncPath(join(entry.parentPath, entry.name), entry.isDirectory())
    }
  }))
}

async function syncPath(path: string, isFolder: boolean) {
  if (isFolder && process.platform === 'win32') return // It knows no such thing.
  const file = await open(path, isFolder ? 'r' : 'r+')
  await file.sync().finally(() => file.close())
}
