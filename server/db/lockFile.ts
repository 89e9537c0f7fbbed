import { randomUUID } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { inheritFolderOwner } from '../fileOwner'

/** The owner updates its lock file at this interval. If a file stays the same for `maxChecks` intervals, it is free. */
const renewalMs = 1000
const maxChecks = 15

/** The wait after a takeover: a suspended owner notices it, and of several new owners, only the last one remains. */
const takeoverMs = 3 * renewalMs

const renewals: (() => void)[] = []

/**
 * Creates or takes over a folder's lock file, unless its owner still runs. An owner with the same `socketScope` has
 * ended, since its socket is free. Others keep updating the file. Times aren't compared, since clocks differ and jump.
 */
export async function claimFolder(folder: string, socketScope: string): Promise<boolean> {
  const file = join(folder, 'lock')
  const owner = `${socketScope} ${randomUUID()}`

  const existingLock = readLock(file)
  const wasUsedOutsideScope = existingLock !== null && !existingLock.startsWith(socketScope)
  if (wasUsedOutsideScope) {
    console.log(`Another Ruvo has used the folder ${folder}. Looking whether it still does...`)
    if (await isRenewed(file, existingLock)) return false
  }
  if (!takeLock(file, owner, existingLock)) return false
  if (wasUsedOutsideScope) await wait(takeoverMs)
  if (!isOwnedBy(file, owner)) return false
  keepLock(folder, file, owner)
  return true
}

function keepLock(folder: string, file: string, owner: string) {
  renewals.push(() => renewLock(folder, file, owner))
  process.once('exit', () => { if (isOwnedBy(file, owner)) rmSync(file) })
  setInterval(renewFolderLocks, renewalMs).unref()
}

function takeLock(file: string, owner: string, existingLock: string | null): boolean {
  try {
    writeLock(file, owner, existingLock === null ? 'wx' : 'w')
    inheritFolderOwner(file)
    return true
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false
    throw error
  }
}

const isOwnedBy = (file: string, owner: string) => readLock(file)?.startsWith(owner) ?? false

function renewLock(folder: string, file: string, owner: string) {
  const lock = readLock(file)
  if (lock === null) return writeLock(file, owner, 'wx')
  if (lock.startsWith(owner)) return writeLock(file, owner, 'r+')
  console.error(`Another Ruvo has taken the folder ${folder}, as this one stood still. This one ends.`)
  process.exit(1)
}

let renewedAt = 0

/**
 * Updates the lock files, and ends this process if another server has taken one over. This also runs before each file
 * operation of the database, which can come before the timer when a suspended process continues.
 */
export function renewFolderLocks() {
  if (performance.now() - renewedAt < renewalMs) return
  renewedAt = performance.now()
  for (const renew of renewals) {
    try {
      renew()
    } catch {
      // The disk may be full, or too many files open. Try again at the next interval.
    }
  }
}

async function isRenewed(file: string, lock: string): Promise<boolean> {
  for (let check = 0; check < maxChecks; check++) {
    await wait(renewalMs)
    if (readLock(file) !== lock) return true
  }
  return false
}

function writeLock(file: string, owner: string, flag: 'wx' | 'w' | 'r+') {
  writeFileSync(file, `${owner} ${new Date().toISOString()}\n`, { flag })
}

function readLock(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
