// Plain JavaScript without dependencies, since `npm start` loads this before it installs packages.
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './packages.mjs'

/** Returns a hash of everything that the build reads. A copy in another folder or container has the same hash. */
export function fingerprint() {
  const hash = createHash('sha256')
  const sources = ['client', 'contract', 'server', 'scripts/build', 'art/brand', 'package-lock.json', 'vite.config.ts',
    'vite.server.config.ts']
  for (const source of sources) addTo(hash, source)
  return hash.digest('hex')
}

function addTo(hash, path) {
  const file = join(root, path)
  if (statSync(file).isDirectory()) readdirSync(file).sort().forEach(name => addTo(hash, join(path, name)))
  else hash.update(path).update(readFileSync(file))
}
