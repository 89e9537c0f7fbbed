import { statfs } from 'node:fs/promises'
import { join } from 'node:path'
import type { Config } from './config'
import { DumpFileError } from './db/dump'
import { damagedDatabaseError } from './db/folder'

const minFreeBytes = 16 * 1024 * 1024

/** Explains in one line why the server could not start. */
export async function explainStartError(error: unknown, config: Config | undefined): Promise<string> {
  if (error instanceof DumpFileError) return error.message
  const { code, message, syscall, path, hostname } = findRootCause(error)
  if (code === 'EADDRINUSE') return `Port ${config?.port} is taken. Another one: PORT=${(config?.port ?? 0) + 1} npm start`
  const isForeignAddress = code === 'EADDRNOTAVAIL' && syscall === 'listen'
  const isUnknownHost = hostname && hostname === config?.host
  if (isForeignAddress || isUnknownHost) {
    return `This machine has no address ${config?.host}. HOST=127.0.0.1 lets in this machine, HOST=0.0.0.0 the whole network.`
  }
  if (code === 'EACCES' || code === 'EPERM') return `Ruvo may not do this: ${message}`
  // On a read-only disk, mkdir can fail with ENOENT.
  const isReadOnly = code === 'EROFS' || (code === 'ENOENT' && syscall === 'mkdir')
  if (isReadOnly) return `Ruvo can't write ${path}. Is its disk read-only?`
  if (config?.databaseUrl) {
    // A URL without a host means this machine.
    const host = new URL(config.databaseUrl).host || 'localhost'
    return `The database at ${host} can't be used: ${message || code}`
  }
  const hasNoSpace = code === 'ENOSPC' || (config && await isDiskFull(config.dataDir))
  if (hasNoSpace) return `The disk with the folder ${config?.dataDir} is full.`
  // PostgreSQL's codes for a corrupted table or index.
  const isCorrupted = code === 'XX001' || code === 'XX002'
  if (config && isCorrupted) return damagedDatabaseError(join(config.dataDir, 'db'), message).message
  return message
}

/** Unwraps an error. If several addresses were tried, the first one counts. */
function findRootCause(error: unknown): Partial<NodeJS.ErrnoException> & { message: string, hostname?: string } {
  if (error instanceof AggregateError && error.errors.length) return findRootCause(error.errors[0])
  if (error instanceof Error) return error.cause instanceof Error ? findRootCause(error.cause) : error
  return { message: String(error) }
}

async function isDiskFull(folder: string): Promise<boolean> {
  const disk = await statfs(folder).catch(() => null)
  return disk !== null && disk.bavail * disk.bsize < minFreeBytes
}
