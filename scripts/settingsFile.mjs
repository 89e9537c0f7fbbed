// Plain JavaScript without dependencies, since `npm start` loads this before it installs packages.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import util from 'node:util'
import { fail, root } from './packages.mjs'

/** Adds the settings in `ruvo.env` to the environment. Variables that are already set win, even empty ones. */
export function loadSettingsFile(file = join(root, 'ruvo.env')) {
  const text = readText(file)
  const settings = util.parseEnv(text)
  // Some versions of Node.js join a line without "=" and the next setting. The line may contain a password.
  const joinedLines = Object.keys(settings).find(name => name.includes('\n'))
  if (joinedLines) {
    const lineNumber = text.slice(0, text.indexOf(joinedLines)).split('\n').length
    fail(`In ${file}, line ${lineNumber} is neither a setting nor a comment.`)
  }
  for (const [name, value] of Object.entries(settings)) process.env[name] ??= value
}

function readText(file) {
  try {
    // The decoder removes a byte order mark, and rejects files that aren't in UTF-8.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(readFileSync(file))
    // After an empty value with a space, some versions of Node.js would read the next line as its value.
    return text.replace(/[^\S\n]+$/gm, '')
  } catch (error) {
    if (error.code === 'ENOENT') return ''
    fail(`Ruvo can't read the settings in ${file}: ${error.message}`)
  }
}
