/*
 * Runs loadSettingsFile() on real files in a temporary folder and checks what reaches
 * `process.env`. The tests share that folder and write to the same file name, so each one replaces
 * the file of the one before. Variables are stubbed before loading, which lets the hook after each
 * test undo what the loader has set.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { loadSettingsFile } from './settingsFile.mjs'

let folder: string
beforeAll(async () => { folder = await mkdtemp(join(tmpdir(), 'ruvo-settings-')) })
afterAll(() => rm(folder, { recursive: true }))
afterEach(() => { vi.unstubAllEnvs() })

it.each([
  ['a byte order mark', '\uFEFFCATALOGUE_URL=\nMAIL_FROM=Ruvo <books@ruvo.example>\n'],
  ['Windows line endings', 'CATALOGUE_URL=\r\nMAIL_FROM=Ruvo <books@ruvo.example>\r\n'],
  ['spaces at line ends', 'CATALOGUE_URL= \n \nMAIL_FROM=Ruvo <books@ruvo.example> '],
  ['comments and quotes', '# No searches\nCATALOGUE_URL=\nMAIL_FROM="Ruvo <books@ruvo.example>" # sender'],
])('reads all settings from a file with %s', async (_, text) => {
  // Stubbing with undefined removes the variable, because the loader only fills in variables that
  // aren't set.
  vi.stubEnv('CATALOGUE_URL', undefined)
  vi.stubEnv('MAIL_FROM', undefined)
  loadSettingsFile(await settingsFile(text))
  expect(process.env).toMatchObject({ CATALOGUE_URL: '', MAIL_FROM: 'Ruvo <books@ruvo.example>' })
})

it('keeps variables that are already set, even empty ones', async () => {
  vi.stubEnv('DATABASE_URL', '')
  loadSettingsFile(await settingsFile('DATABASE_URL=postgres://db.example/ruvo'))
  expect(process.env.DATABASE_URL).toBe('')
})

it('ignores a missing file, but stops if the file is unreadable', async () => {
  // The code after fail() relies on the process having ended. Throwing stops it at the same point
  // without ending the test run.
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => { throw new Error('exit') })
  const printError = vi.spyOn(console, 'error').mockReturnValue()
  loadSettingsFile(join(folder, 'missing.env'))
  expect(exit).not.toHaveBeenCalled()

  // In UTF-16 the byte order mark becomes the bytes FF FE, which are never valid in UTF-8, so
  // decoding throws. The folder fails earlier, when it is read as a file.
  const utf16File = await settingsFile(Buffer.from('\uFEFFPORT=3005', 'utf16le'))
  for (const unreadableFile of [folder, utf16File]) {
    expect(() => loadSettingsFile(unreadableFile)).toThrow('exit')
    expect(printError).toHaveBeenLastCalledWith(expect.stringContaining(unreadableFile))
  }
})

it('never takes a line without "=" for a part of the next setting', async () => {
  vi.stubEnv('DATABASE_URL', undefined)
  vi.spyOn(process, 'exit').mockImplementation(() => { throw new Error('exit') })
  const printError = vi.spyOn(console, 'error').mockReturnValue()
  const file = await settingsFile('PORT=3005\n\nMy settings\nDATABASE_URL=postgres://db.example/ruvo')
  // Newer versions of Node.js ignore the line, and the others stop.
  try {
    loadSettingsFile(file)
    expect(process.env.DATABASE_URL).toBe('postgres://db.example/ruvo')
  } catch {
    expect(printError).toHaveBeenLastCalledWith(expect.stringContaining('line 3'))
  }
})

async function settingsFile(content: string | Buffer): Promise<string> {
  const file = join(folder, 'ruvo.env')
  await writeFile(file, content)
  return file
}
