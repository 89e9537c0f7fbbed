import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/** Returns a hash of all files in a folder, or only of those whose names end with `ending`. */
export async function hashFolder(folder: string, ending = ''): Promise<string> {
  const hash = createHash('sha256')
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  for (const file of files.filter(file => file.isFile() && file.name.endsWith(ending))) {
    hash.update(await readFile(join(file.parentPath, file.name)))
  }
  return hash.digest('hex').slice(0, 12)
}

export const databaseVersion = () => hashFolder('server/db', '.sql')
