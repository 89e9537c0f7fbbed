import { existsSync, lchownSync, mkdirSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Gives a new file or folder the owner of its parent folder. After `sudo npm run backup`, it would belong to root, and
 * a service that runs as another user couldn't open it.
 */
export function inheritFolderOwner(path: string) {
  if (process.getuid?.() !== 0) return
  const { uid, gid } = statSync(dirname(path))
  try {
    if (uid !== 0) lchownSync(path, uid, gid)
  } catch {
    // Some containers and network disks don't allow this.
  }
}

/** Creates a folder and its missing parents. */
export function makeFolder(folder: string, mode?: number) {
  if (existsSync(folder)) return
  makeFolder(dirname(folder))
  mkdirSync(folder, { recursive: true, mode }) // Another process may have created it by now.
  inheritFolderOwner(folder)
}
