/*
 * Checks that a data folder goes to a single server, whether the rival is visible through the
 * socket or only through the lock file. The mocked wait returns at once and lets `otherServer`
 * act, so the checks in `claimFolder` take no real time.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lockFolder } from './folderLock'
import { claimFolder } from './lockFile'

/** Simulates the other server while `claimFolder` waits for changes of its lock file. */
const otherServer = vi.hoisted(() => ({ act: () => {} }))
vi.mock('node:timers/promises', () => ({ setTimeout: async () => { otherServer.act() } }))

let folder = ''
beforeEach(() => { folder = mkdtempSync(join(tmpdir(), 'ruvo-lock-')) })
afterEach(() => rmSync(folder, { recursive: true }))

test('gives the data folder to only one of several servers that start at once', async () => {
  // The trailing slash disappears in `realpath`, so all three compete for the same socket.
  const locks = await Promise.all([folder, `${folder}/`, folder].map(lockFolder))
  expect(locks.filter(Boolean)).toHaveLength(1)
})

test('a server takes over a folder only once the lock is no longer renewed, and ends if it loses the folder itself', async () => {
  // Renewals depend on both the interval and `performance.now()`, so the two have to advance
  // together.
  vi.useFakeTimers({ toFake: ['setInterval', 'performance'] })
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never)
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  let time = 0
  // The counter makes each text different, since a renewal is only recognized by changed contents.
  const renewOtherLock = () => writeFileSync(join(folder, 'lock'), `elsewhere ${++time}`)
  renewOtherLock()

  otherServer.act = renewOtherLock
  expect(await claimFolder(folder, 'here')).toBe(false)
  otherServer.act = () => {}
  expect(await claimFolder(folder, 'here')).toBe(true)
  vi.advanceTimersByTime(5000)
  expect(exit).not.toHaveBeenCalled()

  renewOtherLock()
  vi.advanceTimersByTime(1000)
  expect(exit).toHaveBeenCalledWith(1)
  expect(logged).toHaveBeenCalledWith(expect.stringContaining('Another Ruvo has taken the folder'))
})
