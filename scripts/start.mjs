// `npm start`: installs what is missing, builds what is stale, and becomes the server.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensurePackages, fail, root } from './packages.mjs'

ensurePackages()
buildWhenStale()
await import('../dist/server/main.js')

function buildWhenStale() {
  const stamp = join(root, 'dist/sources')
  const now = fingerprint()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return

  console.log('Building Ruvo...')
  const { status } = spawnSync(process.execPath, ['scripts/run.mjs', 'build'], { cwd: root, stdio: 'inherit' })
  if (status !== 0) fail('Ruvo could not be built. The lines above say why.')
  writeFileSync(stamp, now)
}

/** Changes with every file that the build reads. */
function fingerprint() {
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
