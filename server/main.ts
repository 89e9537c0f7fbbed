/*
 * Starts the server and stops it again. `start` prepares the database, builds the services that
 * requests and jobs share, begins to listen and returns a function that undoes this. The code at
 * the end runs it, ties that function to the stop signals, and turns a failed start into an
 * explanation and exit code 1.
 */
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import type { Server } from 'node:http'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { getRequestListener } from '@hono/node-server'
import { Hono } from 'hono'
import { makeApp } from './app'
import { loadStarterCatalogue } from './books/starter'
import { readConfig, type Config } from './config'
import { openDatabase } from './db'
import { lockFolder } from './db/folderLock'
import { migrate } from './db/migrate'
import { securityHeaders } from './http/guards'
import { createHttpServer } from './http/listener'
import { startJobs } from './jobs'
import { openEventStreams } from './live'
import { openMailer } from './mail'
import { explainStartError } from './startError'
import { serveClient } from './static'

// The built client is beside the built server. During development, Vite serves the client instead.
const clientFolder = fileURLToPath(new URL('../client', import.meta.url))

async function start(config: Config) {
  // The lock comes before anything opens the database in the folder. With a database URL that
  // folder holds no database, so it isn't locked.
  if (!config.databaseUrl && !await lockFolder(config.dataDir)) {
    throw new Error(`Another Ruvo already runs on the folder ${config.dataDir}.`)
  }
  const database = await openDatabase({ url: config.databaseUrl, folder: join(config.dataDir, 'db') })
  await migrate(database)
  await loadStarterCatalogue(database.db)
  const services = { db: database.db, config, mail: openMailer(config), eventStreams: await openEventStreams(database) }

  const site = new Hono().use(securityHeaders(config)).route('/', makeApp(services))
  if (existsSync(join(clientFolder, 'assets'))) site.route('/', await serveClient(clientFolder, config.dataDir))

  const server = createHttpServer(getRequestListener(site.fetch))
  // Proxies and browsers close idle connections sooner, so the server never closes one that they are about to use.
  server.keepAliveTimeout = 65_000
  const address = await listen(server, config)
  // The port may be known only now. `services` holds this same object, so requests and jobs see
  // the address too.
  config.webOrigin ||= address
  const stopJobs = startJobs(services)
  console.log(`Ruvo is at ${address}`)

  // Event streams stay open by design and would hold up the closing of the server. The database
  // goes last, since requests and jobs may still use it.
  return async () => {
    services.eventStreams.endAll()
    await closeServer(server)
    await stopJobs()
    await database.close()
  }
}

async function closeServer(server: Server) {
  server.close()
  // Without this, idle connections could delay the `close` event for up to 65 seconds.
  server.closeIdleConnections()
  // Give pending requests two seconds to finish.
  const timeout = new Promise(resolve => setTimeout(resolve, 2000).unref())
  await Promise.race([once(server, 'close'), timeout])
  server.closeAllConnections()
}

async function listen(server: Server, { port, host }: Config): Promise<string> {
  server.listen(port, host)
  await once(server, 'listening')
  const address = server.address()
  return `http://${hostInUrl(host)}:${typeof address === 'object' ? address?.port : port}`
}

function hostInUrl(host: string): string {
  const isEveryAddress = ['0.0.0.0', '::'].includes(host)
  if (isEveryAddress) return 'localhost'
  const isIPv6 = host.includes(':')
  return isIPv6 ? `[${host}]` : host
}

/**
 * Declared outside `try` so that `catch` can use it. It is still undefined if `readConfig` throws.
 */
let config: Config | undefined
try {
  config = readConfig(process.env)
  const stop = await start(config)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // A second signal of the same kind finds no handler and ends the process at once.
    process.once(signal, () => void stop().finally(() => process.exit(0)))
  }
} catch (error) {
  console.error(await explainStartError(error, config))
  process.exit(1)
}
