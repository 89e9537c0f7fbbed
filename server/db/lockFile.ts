import { randomUUID } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { inheritFolderOwner } from '../fileOwner'

/** An owner writes the time into its file this often. A file that stays the same for so many looks has none. */
const interval = 1000
const mostLooks = 15

const owned: (() => void)[] = []

/**
 * Notes in a folder whose it is, unless its owner lives. One from the same `place` does not, or we wouldn't be here. No
 * clocks are compared, since any may jump, and those of two machines differ.
 */
export async function claimFolder(folder: string, place: string): Promise<boolean> {
  const file = join(folder, 'lock')
  const owner = `${place} ${randomUUID()}`
  const write = (flag: string) => writeFileSync(file, `${owner} ${new Date().toISOString()}\n`, { flag })

  const found = read(file)
  const isElsewhere = found !== null && !found.startsWith(place)
  if (isElsewhere) {
    console.log(`Another Ruvo has used the folder ${folder}. Looking whether it still does...`)
    if (await changes(file, found)) return false
  }
  try {
    write(found === null ? 'wx' : 'w')
    inheritFolderOwner(file)
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false
    throw error
  }
  // Of several who take it over at once the last one has it, and an owner that only stood still finds out meanwhile.
  if (isElsewhere) await wait(3 * interval)
  if (!read(file)?.startsWith(owner)) return false

  owned.push(() => {
    const text = read(file)
    if (text === null) return write('wx')
    if (text.startsWith(owner)) return write('r+')
    console.error(`Another Ruvo has taken the folder ${folder}, as this one stood still. This one ends.`)
    process.exit(1)
  })
  process.once('exit', () => { if (read(file)?.startsWith(owner)) rmSync(file) })
  setInterval(renewFolderLocks, interval).unref()
  return true
}

let keptAt = 0

/**
 * Shows that this process lives, and ends it when it has lost a folder. Who writes into one asks for it each time:
 * after standing still, no timer may have run yet.
 */
export function renewFolderLocks() {
  if (performance.now() - keptAt < interval) return
  keptAt = performance.now()
  for (const keep of owned) {
    try {
      keep()
    } catch {
      // Without room or handles just now, the file stays as it is.
    }
  }
}

async function changes(file: string, found: string): Promise<boolean> {
  for (let looks = 0; looks < mostLooks; looks++) {
    await wait(interval)
    if (read(file) !== found) return true
  }
  return false
}

function read(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
