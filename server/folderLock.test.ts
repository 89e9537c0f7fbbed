/*
 * Locks one temporary folder three times at once and expects a single success, although one path
 * is spelled with a trailing slash.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { lockFolder } from './folderLock'

test('of several servers that start at once on a data folder, one gets it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-lock-'))
  const locks = await Promise.all([folder, `${folder}/`, folder].map(lockFolder))
  expect(locks.filter(Boolean)).toHaveLength(1)
  await rm(folder, { recursive: true })
})
