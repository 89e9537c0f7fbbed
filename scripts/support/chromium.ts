import { execFileSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** Returns the path of Chromium from the setting CHROMIUM or the PATH. On Debian, root installs it if it is missing. */
export function findChromium(): string {
  const found = process.env.CHROMIUM || onPath()
  if (found) return found
  installFromDebian()
  const installed = onPath()
  if (installed) return installed
  throw new Error('Chromium is missing. Install it, or set CHROMIUM to its path.')
}

/** Returns the headless shell of Chromium if it is installed. It has no camera, but opens pages four times as fast. */
export const findHeadlessChromium = () => process.env.CHROMIUM || onPath(['chromium-headless-shell']) || findChromium()

function onPath(programs = names): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return programs.flatMap(name => folders.map(folder => join(folder, name))).find(isProgram)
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
    // Not every Debian has it.
  }
}
