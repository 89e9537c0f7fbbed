// Plain JavaScript without dependencies, since this runs before packages are installed.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Installs the packages of the lock file if any are missing. */
export function ensurePackages() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  const isTooOld = major < 20 || (major === 20 && minor < 19)
  if (isTooOld) fail(`Ruvo needs Node.js 20.19 or newer. This is ${process.versions.node}.`)
  if (arePackagesInstalled()) return

  console.log('Installing packages (the first time only)...')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  // The build needs the development packages, too, even if NODE_ENV is "production".
  const { status } = spawnSync(npm, ['ci', '--include=dev', '--no-fund', '--no-audit', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (status !== 0) fail('Installing the packages failed. See the lines above.')
}

/** Compares npm's list of installed packages with the lock file, which also has packages for other systems. */
function arePackagesInstalled() {
  const installedList = `${root}node_modules/.package-lock.json`
  if (!existsSync(installedList)) return false
  const installedPackages = readPackages(installedList)
  const { '': _project, ...requiredPackages } = readPackages(`${root}package-lock.json`)
  return Object.entries(requiredPackages).every(([path, { version, optional }]) => {
    const installed = installedPackages[path]
    return installed ? installed.version === version : optional
  })
}

const readPackages = file => JSON.parse(readFileSync(file, 'utf8')).packages

export function fail(message) {
  console.error(message)
  process.exit(1)
}
