// Plain JavaScript without packages: `npm start` asks this before anything else runs.
import { createHash } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './packages.mjs'

/** Changes with every file that the build reads. */
export function fingerprint() {
  const hash = createHash('sha256')
  const sources = ['client', 'contract', 'server', 'scripts/build', 'art/brand', 'package-lock.json', 'vite.config.ts',
    'vite.server.config.ts']
  for (const source of sources) addTo(hash, join(root, source))
  return hash.digest('hex')
}

function addTo(hash, path) {
  const file = statSync(path)
  if (file.isDirectory()) readdirSync(path).sort().forEach(name => addTo(hash, join(path, name)))
  else hash.update(`${path} ${file.mtimeMs} ${file.size}`)
}
