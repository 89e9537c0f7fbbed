import { createServer, type InlineConfig } from 'vite'
import { freePort, startServer, type RunningServer } from './server.ts'

interface DevelopmentOptions {
  dataDir: string
  port?: number
  /** Starts the server again whenever its sources change. */
  watch?: boolean
  vite?: InlineConfig
}

/** The client from its sources, with the server behind it, at one address. */
export async function startDevelopment({ dataDir, port, watch, vite }: DevelopmentOptions): Promise<RunningServer> {
  port ??= await freePort()
  const address = `http://127.0.0.1:${port}`
  const server = await startServer({
    command: ['node_modules/tsx/dist/cli.mjs', ...(watch ? ['watch', '--clear-screen=false'] : []), 'server/main.ts'],
    dataDir,
    settings: { WEB_ORIGIN: address },
  })
  const client = await createServer({
    configFile: 'vite.config.ts',
    ...vite,
    server: { host: '127.0.0.1', port, strictPort: true, proxy: { '/api': server.address }, ...vite?.server },
  })
  await client.listen()
  return {
    address,
    stop: async () => { await Promise.all([client.close(), server.stop()]) },
  }
}
