import { randomUUID } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { inheritFolderOwner } from '../fileOwner'

/** An owner writes the time into its file this often. A file that stays the same for so many looks has none. */
const renewalMs = 1000
const maxChecks = 15

const renewals: (() => void)[] = []

/**
 * Notes in a folder whose it is, unless its owner lives. One from the same `place` does not, or we wouldn't be here. No
 * clocks are compared, since any may jump, and those of two machines differ.
 */
export async function claimFolder(folder: string, scope: string): Promise<boolean> {
  const file = join(folder, 'lock')
  const owner = `${scope} ${randomUUID()}`
  const writeLock = (flag: string) => writeFileSync(file, `${owner} ${new Date().toISOString()}\n`, { flag })

  const existingLock = readLock(file)
  const isFromElsewhere = existingLock !== null && !existingLock.startsWith(scope)
  if (isFromElsewhere) {
    console.log(`Another Ruvo has used the folder ${folder}. Looking whether it still does...`)
    if (await isRenewed(file, existingLock)) return false
  }
  try {
    writeLock(existingLock === null ? 'wx' : 'w')
    inheritFolderOwner(file)
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false
    throw error
  }
  // Of several who take it over at once the last one has it, and an owner that only stood still finds out meanwhile.
  if (isFromElsewhere) await wait(3 * renewalMs)
  if (!readLock(file)?.startsWith(owner)) return false

  renewals.push(() => {
    const text = readLock(file)
    if (text === null) return writeLock('wx')
    if (text.startsWith(owner)) return writeLock('r+')
    console.error(`Another Ruvo has taken the folder ${folder}, as this one stood still. This one ends.`)
    process.exit(1)
  })
  process.once('exit', () => { if (readLock(file)?.startsWith(owner)) rmSync(file) })
  setInterval(renewFolderLocks, renewalMs).unref()
  return true
}

let renewedAt = 0

/**
 * Shows that this process lives, and ends it when it has lost a folder. Who writes into one asks for it each time:
 * after standing still, no timer may have run yet.
 */
export function renewFolderLocks() {
  if (performance.now() - renewedAt < renewalMs) return
  renewedAt = performance.now()
  for (const renew of renewals) {
    try {
      renew()
    } catch {
      // Without room or handles just now, the file stays as it is.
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

function readLock(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
