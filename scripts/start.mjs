// Installs missing packages, builds Ruvo if its sources have changed, and starts the server in this process.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensurePackages, fail, root } from './packages.mjs'
import { loadSettingsFile } from './settingsFile.mjs'
import { fingerprint } from './sources.mjs'

ensurePackages()
buildWhenStale()
loadSettingsFile()
await import('../dist/server/main.js')

function buildWhenStale() {
  const built = join(root, 'dist/sources')
  if (existsSync(built) && readFileSync(built, 'utf8') === fingerprint()) return

  console.log('Building Ruvo...')
  const { status } = spawnSync(process.execPath, ['scripts/run.mjs', 'build'], { cwd: root, stdio: 'inherit' })
  if (status !== 0) fail('Building Ruvo failed. See the lines above.')
}
