import { execFileSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const programNames = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** Returns the path of Chromium from the setting CHROMIUM or the PATH. On Debian, root installs it if it is missing. */
export function findChromium(): string {
  const existing = process.env.CHROMIUM || findOnPath()
  if (existing) return existing
  installFromDebian()
  const installed = findOnPath()
  if (installed) return installed
  throw new Error('Chromium is missing. Install it, or set CHROMIUM to its path.')
}

/** Prefers the headless shell of Chromium. It has no camera, but opens pages four times as fast. */
export const findHeadlessChromium = () => process.env.CHROMIUM || findOnPath(['chromium-headless-shell']) || findChromium()

function findOnPath(names = programNames): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(isProgram)
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function installFromDebian() {
  if (process.getuid?.() !== 0 || !isProgram('/usr/bin/apt-get')) return
  console.log('Installing Chromium...')
  const aptGet = (...options: string[]) => execFileSync('apt-get', options, {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  aptGet('update', '-q')
  aptGet('install', '-qy', '--no-install-recommends', 'chromium')
  try {
    aptGet('install', '-qy', '--no-install-recommends', 'chromium-headless-shell')
  } catch {
    // Not every Debian has this package, and findHeadlessChromium() also accepts the normal one.
  }
}
