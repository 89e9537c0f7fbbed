import { existsSync, lchownSync, mkdirSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Gives what was just made to the owner of the folder around it. After `sudo npm run backup` it would belong to root,
 * and a service with a user of its own couldn't open it any more.
 */
export function inheritFolderOwner(path: string) {
  if (process.getuid?.() !== 0) return
  const { uid, gid } = statSync(dirname(path))
  try {
    if (uid !== 0) lchownSync(path, uid, gid)
  } catch {
    // Some containers and network disks don't allow it: there it stays as it is.
  }
}

/** With those around it that are missing. */
export function makeFolder(folder: string, mode?: number) {
  if (existsSync(folder)) return
  makeFolder(dirname(folder))
  mkdirSync(folder, { recursive: true, mode }) // Somebody else may have made it by now.
  inheritFolderOwner(folder)
}
