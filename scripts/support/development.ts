import { createServer, type Plugin } from 'vite'
import { freePort, offlineSettings, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string | Promise<string>
  port?: number
  /** Restarts the server when its sources change, and shows its output. */
  watch?: boolean
}

/** Starts Vite's development server, with the Ruvo server behind it at the same address. */
export async function startDevelopment({ dataDir, port, watch = false }: DevelopmentOptions): Promise<RunningServer> {
  const serverPort = await freePort()
  port ??= await freePort()
  const address = `http://127.0.0.1:${port}`

  const server = restartable(async () => startServer({
    command: ['--import', 'tsx', 'server/main.ts'],
    dataDir: await dataDir,
    port: serverPort,
    settings: { WEB_ORIGIN: address, ...(!watch && offlineSettings) },
    // Hide the address of the server, since only that of the client is meant to be opened.
    print: watch ? text => { if (!text.includes(`:${serverPort}`)) process.stdout.write(text) } : undefined,
  }))
  // If the server fails to start, its output says why. The next change starts it again.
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

/** Calls `changed` when a source of the server changes. As a plugin, it still works after Vite has restarted. */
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
    /** Starts the server, and stops the running one first. */
    start() {
      const turn = ++starts
      running = current().then(async server => {
        if (turn < starts) return server // A later change will restart it anyway.
        await server?.stop()
        return start()
      })
      return running
    },
    stop: async () => (await current())?.stop(),
  }
}
