/*
 * Runs the API inside the test process: `useServer` registers Vitest hooks that open a test
 * database, build the app once, and clean up after each test. `guest` and `reader` give `request`
 * to a caller, and it passes requests straight to the app. Mails and rows last for one test, while
 * config and app last for all tests of the file. The hooks are registered by the constructor, so
 * `useServer` belongs at the top level or in a `describe`, not inside a test.
 */
import { afterAll, afterEach, beforeAll } from 'vitest'
import { makeApp } from '../app'
import { waitForBackgroundWork } from '../background'
import { setClock } from '../clock'
import { readConfig, type Config } from '../config'
import type { Database, Db } from '../db'
import { openEventStreams } from '../live'
import type { MailMessage } from '../mail'
import type { Services } from '../services'
import { Caller } from './caller'
import { emptyTables, testDatabase } from './database'
import { addReader, type NewReader } from './people'

export { addBook, addWork } from './addBook'
export { befriend, block, password } from './people'
export { addBuddyRead } from './sharedReads'
export { setClock } from '../clock'
export type { Caller } from './caller'
export type { TestReader } from './people'

const highRateLimits = ['calls:100000', 'signUp:100000', 'usernameCheck:100000', 'peopleSearch:100000'].join()

/**
 * Starts the API for the tests of a file, without a network connection. After each test, all tables are emptied and the
 * clock shows the real time again. `settings` are environment variables.
 */
export function useServer(settings: Record<string, string> = {}) {
  // `settings` come last, so a test that passes its own `RATE_LIMITS` replaces the whole list of
  // limits.
  const defaults = { WEB_ORIGIN: 'https://ruvo.test', CATALOGUE_URL: '', RATE_LIMITS: highRateLimits }
  return new TestServer({ ...readConfig({ ...defaults, ...settings }), cataloguePauseMs: 0 })
}

class TestServer {
  mails: MailMessage[] = []
  private database: Database | undefined
  private running: { services: Services, app: ReturnType<typeof makeApp> } | undefined

  constructor(readonly config: Config) {
    beforeAll(async () => {
      this.database = await testDatabase()
      // This looks up `this.mails` at each call, so mails still arrive in the current array after
      // a test's array was replaced.
      const mail = { send: async (message: MailMessage) => { this.mails.push(message) } }
      const services = { db: this.database.db, config, mail, eventStreams: await openEventStreams(this.database) }
      this.running = { services, app: makeApp(services) }
    })

    afterEach(async () => {
      // This comes first, since work that is still running could write rows or send mails after
      // the cleanup.
      await waitForBackgroundWork()
      setClock(null)
      this.mails = []
      if (this.database) await emptyTables(this.database)
    })

    afterAll(async () => {
      this.services.eventStreams.endAll()
      await this.database?.close()
    })
  }

  get services(): Services {
    if (!this.running) throw new Error('Use the server only inside tests: it starts just before the first one.')
    return this.running.services
  }

  get db(): Db {
    return this.services.db
  }

  /**
   * An arrow function keeps `this` when a caller receives it as a plain function. `/me` becomes
   * `/api/me`.
   */
  request = (path: string, init: RequestInit) => {
    if (!this.running) throw new Error('Use the server only inside tests: it starts just before the first one.')
    return this.running.app.request(`/api${path}`, init)
  }

  /** Sends requests without a session. */
  get guest() {
    return new Caller(this.request)
  }

  /** Creates a reader who is signed in. */
  reader(username: string, details: NewReader = {}) {
    return addReader(this.db, this.request, username, details)
  }
}
