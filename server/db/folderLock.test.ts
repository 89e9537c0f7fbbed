import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lockFolder } from './folderLock'
import { claimFolder } from './lockFile'

/** What others do while somebody looks whether they live. */
const others = vi.hoisted(() => ({ act: () => {} }))
vi.mock('node:timers/promises', () => ({ setTimeout: async () => { others.act() } }))

let folder = ''
beforeEach(() => { folder = mkdtempSync(join(tmpdir(), 'ruvo-lock-')) })
afterEach(() => rmSync(folder, { recursive: true }))

test('of several servers that start at once on a data folder, one gets it', async () => {
  const locks = await Promise.all([folder, `${folder}/`, folder].map(lockFolder))
  expect(locks.filter(Boolean)).toHaveLength(1)
})

test('somebody whose socket can\'t be seen keeps the folder while showing life, and a new owner ends the old one', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'performance'] })
  const ended = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never)
  const complained = vi.spyOn(console, 'error').mockReturnValue()
  let time = 0
  const showLife = () => writeFileSync(join(folder, 'lock'), `elsewhere ${++time}`)
  showLife()

  others.act = showLife
  expect(await claimFolder(folder, 'here')).toBe(false)
  others.act = () => {}
  expect(await claimFolder(folder, 'here')).toBe(true)
  vi.advanceTimersByTime(5000)
  expect(ended).not.toHaveBeenCalled()

  showLife()
  vi.advanceTimersByTime(1000)
  expect(ended).toHaveBeenCalledWith(1)
  expect(complained).toHaveBeenCalledWith(expect.stringContaining('Another Ruvo has taken the folder'))
})
