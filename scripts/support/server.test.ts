/*
 * Checks which environment variables `startServer` hands to the process it starts. Instead of the
 * Ruvo server, it runs a tiny one that returns its own environment as JSON, so the tests compare
 * what really arrived there. Variables of the shell are imitated with `vi.stubEnv` and restored
 * after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { startServer } from './server.ts'

afterEach(() => { vi.unstubAllEnvs() })

/** Responds to every request with its environment. */
const environmentServer = `
  const { createServer } = require('node:http')
  createServer((_, response) => response.end(JSON.stringify(process.env))).listen(process.env.PORT, process.env.HOST)`

/**
 * The tiny server answers any path with status 200, so it also passes the check of `/api/version`
 * that `startServer` waits for. It is stopped even if the request fails.
 */
async function environmentOfServer(options: Pick<Parameters<typeof startServer>[0], 'settings' | 'useShellSettings'>) {
  const server = await startServer({ nodeArguments: ['--eval', environmentServer], dataDir: 'data-test', ...options })
  return fetch(server.address).then(response => response.json()).finally(server.stop) as Promise<object>
}

it('hides the real database and mail server from servers of the demo and of tests', async () => {
  const shellSettings = { DATABASE_URL: 'postgres://db.example/ruvo', SMTP_URL: 'smtp://mail.example' }
  const otherVariables = { TEST_DATABASE_URL: 'postgres://localhost/test', NODE_OPTIONS: '--no-deprecation' }
  for (const [name, value] of Object.entries({ ...shellSettings, ...otherVariables })) vi.stubEnv(name, value)

  // Variables that are empty, as opposed to missing, also override `ruvo.env`.
  expect(await environmentOfServer({ settings: { RATE_LIMITS: 'signUp:5' } })).toMatchObject({
    ...otherVariables, DATABASE_URL: '', SMTP_URL: '', DATA_DIR: 'data-test', RATE_LIMITS: 'signUp:5',
  })
})

it('passes on the settings of the shell if requested, without turning off the catalogue', async () => {
  vi.stubEnv('DATABASE_URL', 'postgres://db.example/ruvo')
  // Removes the variable, so that the result doesn't depend on the developer's own shell.
  vi.stubEnv('CATALOGUE_URL', undefined)
  const environment = await environmentOfServer({ useShellSettings: true })
  expect(environment).toMatchObject({ DATABASE_URL: 'postgres://db.example/ruvo' })
  expect(environment).not.toHaveProperty('CATALOGUE_URL')
})
