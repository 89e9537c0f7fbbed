import { existsSync, lchownSync, mkdirSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Gives what was just made to the owner of the folder around it. After `sudo npm run backup` it would belong to root,
 * and a service with a user of its own couldn't open it any more.
 */
export function giveToOwner(path: string) {
  if (process.getuid?.() !== 0) return
  const { uid, gid } = statSync(dirname(path))
  if (uid !== 0) lchownSync(path, uid, gid)
}

/** With those around it that are missing. */
export function makeFolder(folder: string) {
  if (existsSync(folder)) return
  makeFolder(dirname(folder))
  mkdirSync(folder, { recursive: true }) // Somebody else may have made it by now.
  giveToOwner(folder)
}
