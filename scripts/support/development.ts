import { createServer } from 'vite'
import { freePort, indoors, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string
  port?: number
  /** Starts the server again whenever its sources change, and shows what it prints. */
  watch?: boolean
}

/** The client from its sources, with the server behind it, at one address. */
export async function startDevelopment({ dataDir, port, watch = false }: DevelopmentOptions): Promise<RunningServer> {
  port ??= await freePort()
  const address = `http://127.0.0.1:${port}`
  const serverPort = await freePort()
  const server = await startServer({
    command: ['node_modules/tsx/dist/cli.mjs', ...(watch ? ['watch', '--clear-screen=false'] : []), 'server/main.ts'],
    dataDir,
    port: serverPort,
    settings: { WEB_ORIGIN: address, ...(!watch && indoors) },
    // Its own address would only confuse: readers and developers use the client's.
    print: watch ? text => { if (!text.includes(`:${serverPort}`)) process.stdout.write(text) } : undefined,
  })
  const client = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    server: { host: '127.0.0.1', port, strictPort: true, proxy: { '/api': server.address } },
  })
  await client.listen()
  return {
    address,
    stop: async () => { await Promise.all([client.close(), server.stop()]) },
  }
}
