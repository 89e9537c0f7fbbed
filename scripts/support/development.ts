import { createServer, type Plugin, type ViteDevServer } from 'vite'
import { findFreePort, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string | Promise<string>
  port?: number
  /** Settings of the Ruvo server. */
  settings?: Record<string, string>
  /** Whether the settings of the shell apply, too. */
  useShellSettings?: boolean
  /** Shows the output of the server, and restarts it when its sources change, even after a failed start. */
  watch?: boolean
}

/** Starts Vite's development server, with the Ruvo server behind it at the same address. */
export async function startDevelopmentServers(options: DevelopmentOptions): Promise<RunningServer> {
  const { dataDir, port = await findFreePort(), settings, useShellSettings, watch = false } = options
  const address = `http://127.0.0.1:${port}`
  const serverPort = await findFreePort()
  // Hide the address of the Ruvo server, since developers should open that of the client.
  const printUnlessServerAddress = (text: string) => {
    if (!text.includes(`:${serverPort}`)) process.stdout.write(text)
  }
  const server = restartableServer(async () => startServer({
    nodeArguments: ['--import', 'tsx', 'server/main.ts'],
    dataDir: await dataDir,
    port: serverPort,
    settings: { ...settings, WEB_ORIGIN: address },
    useShellSettings,
    print: watch ? printUnlessServerAddress : undefined,
  }))
  // If the server fails to start, its output says why. The next change starts it again.
  const tryToStart = () => server.start().catch(() => {})

  const client = await startVite(port, serverPort, watch ? [watchServerSources(tryToStart)] : [])
  if (watch) await tryToStart()
  else await server.start()
  return { address, stop: async () => { await Promise.all([client.close(), server.stop()]) } }
}

async function startVite(port: number, serverPort: number, plugins: Plugin[]): Promise<ViteDevServer> {
  const client = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    plugins,
    server: {
      host: '127.0.0.1',
      port,
      strictPort: true,
      proxy: { '/api': `http://127.0.0.1:${serverPort}` },
      warmup: { clientFiles: ['main.ts'] }, // Vite compiles the client while the Ruvo server starts.
    },
  })
  return client.listen()
}

/** Calls `onChange` when a source of the server changes. As a plugin, this still works after Vite has restarted. */
function watchServerSources(onChange: () => void): Plugin {
  return {
    name: 'ruvo:server-sources',
    configureServer({ watcher }) {
      watcher.add(['server', 'contract'])
      watcher.on('all', (_event, file) => {
        const isSource = /(server|contract)\/.+\.(ts|sql|json)$/.test(file) && !file.endsWith('.test.ts')
        if (isSource) onChange()
      })
    },
  }
}

function restartableServer(startServer: () => Promise<RunningServer>) {
  let latestStart: Promise<RunningServer | undefined> = Promise.resolve(undefined)
  let latestStartId = 0
  const runningServer = () => latestStart.catch(() => undefined)
  return {
    /** Starts the server, and stops the running one first. */
    start() {
      const startId = ++latestStartId
      latestStart = runningServer().then(async earlierServer => {
        const willBeReplaced = startId < latestStartId
        if (willBeReplaced) return earlierServer
        await earlierServer?.stop()
        return startServer()
      })
      return latestStart
    },
    stop: async () => (await runningServer())?.stop(),
  }
}
