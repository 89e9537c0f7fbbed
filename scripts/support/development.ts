import { createServer, type ViteDevServer } from 'vite'
import { freePort, indoors, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string | Promise<string>
  port?: number
  /** Starts the server again whenever its sources change, and shows what it prints. */
  watch?: boolean
}

/** The client from its sources, with the server behind it, at one address. */
export async function startDevelopment({ dataDir, port, watch = false }: DevelopmentOptions): Promise<RunningServer> {
  const serverPort = await freePort()
  const client = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    server: {
      host: '127.0.0.1',
      port: port ?? await freePort(),
      strictPort: true,
      proxy: { '/api': `http://127.0.0.1:${serverPort}` },
      warmup: { clientFiles: ['main.ts'] }, // While the server starts.
    },
  })
  await client.listen()
  const address = `http://127.0.0.1:${client.config.server.port}`

  const start = async () => startServer({
    command: ['--import', 'tsx', 'server/main.ts'],
    dataDir: await dataDir,
    port: serverPort,
    settings: { WEB_ORIGIN: address, ...(!watch && indoors) },
    // Its own address would only confuse: readers and developers use the client's.
    print: watch ? text => { if (!text.includes(`:${serverPort}`)) process.stdout.write(text) } : undefined,
  })
  const stopServer = watch ? await startAtEveryChange(client, start) : (await start()).stop
  return { address, stop: async () => { await Promise.all([client.close(), stopServer()]) } }
}

async function startAtEveryChange({ watcher }: ViteDevServer, start: () => Promise<RunningServer>) {
  // A server that doesn't start has said why, and waits for the next change.
  const tryToStart = () => start().catch(() => undefined)
  let running = tryToStart()
  let changes = 0
  watcher.add(['server', 'contract'])
  watcher.on('all', (_event, file) => {
    if (!/(server|contract)\/.+\.(ts|sql|json)$/.test(file) || file.endsWith('.test.ts')) return
    const change = ++changes
    running = running.then(async server => {
      if (change < changes) return server // A later change is waiting already.
      await server?.stop()
      return tryToStart()
    })
  })
  await running
  return async () => (await running)?.stop()
}
