import { createServer, type Plugin } from 'vite'
import { freePort, offlineSettings, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string | Promise<string>
  port?: number
  /** Starts the server again whenever its sources change, and shows what it prints. */
  watch?: boolean
}

/** The client from its sources, with the server behind it, at one address. */
export async function startDevelopment({ dataDir, port, watch = false }: DevelopmentOptions): Promise<RunningServer> {
  const serverPort = await freePort()
  port ??= await freePort()
  const address = `http://127.0.0.1:${port}`

  const server = restartable(async () => startServer({
    command: ['--import', 'tsx', 'server/main.ts'],
    dataDir: await dataDir,
    port: serverPort,
    settings: { WEB_ORIGIN: address, ...(!watch && offlineSettings) },
    // Its own address would only confuse: readers and developers use the client's.
    print: watch ? text => { if (!text.includes(`:${serverPort}`)) process.stdout.write(text) } : undefined,
  }))
  // A server that doesn't start has said why, and waits for the next change.
  const tryToStart = () => server.start().catch(() => {})

  const client = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    plugins: watch ? [serverSources(tryToStart)] : [],
    server: {
      host: '127.0.0.1',
      port,
      strictPort: true,
      proxy: { '/api': `http://127.0.0.1:${serverPort}` },
      warmup: { clientFiles: ['main.ts'] }, // While the server starts.
    },
  })
  await client.listen()
  await (watch ? tryToStart() : server.start())
  return { address, stop: async () => { await Promise.all([client.close(), server.stop()]) } }
}

/** Tells of changes in what the server is made of. A plugin goes on doing so when Vite has started itself anew. */
function serverSources(changed: () => void): Plugin {
  return {
    name: 'ruvo:server-sources',
    configureServer({ watcher }) {
      watcher.add(['server', 'contract'])
      watcher.on('all', (_event, file) => {
        if (/(server|contract)\/.+\.(ts|sql|json)$/.test(file) && !file.endsWith('.test.ts')) changed()
      })
    },
  }
}

function restartable(start: () => Promise<RunningServer>) {
  let running: Promise<RunningServer | undefined> = Promise.resolve(undefined)
  let starts = 0
  const current = () => running.catch(() => undefined)
  return {
    /** Starts it, in the place of the one that runs. */
    start() {
      const turn = ++starts
      running = current().then(async server => {
        if (turn < starts) return server // A later change is waiting already.
        await server?.stop()
        return start()
      })
      return running
    },
    stop: async () => (await current())?.stop(),
  }
}
