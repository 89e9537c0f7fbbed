import { once } from 'node:events'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readConfig } from './config'
import { writeDump } from './db/dump'
import { explainStartError } from './startError'

// With DATABASE_URL set, these errors must not be blamed on the database.
it.each<[string, string, () => Promise<unknown>]>([
  ['missing.example', 'no address missing.example', () => once(createServer().listen(0, 'missing.example'), 'listening')],
  ['203.0.113.7', 'no address 203.0.113.7', () => once(createServer().listen(0, '203.0.113.7'), 'listening')],
  ['127.0.0.1', 'no such folder', () => writeDump({} as never, join(tmpdir(), 'ruvo-missing', 'backup'))],
])('if a start with the host %s fails, the message says: %s', async (HOST, expectedMessage, failingStep) => {
  const config = readConfig({ HOST, DATABASE_URL: 'postgres://ruvo:secret@db.example/ruvo' })
  const message = await failingStep().then(() => '', (error: unknown) => explainStartError(error, config))
  expect(message).toContain(expectedMessage)
  expect(message).not.toContain('db.example')
})
