import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { settingNames } from '../../server/config.ts'

export interface RunningServer {
  address: string
  stop: () => Promise<void>
}

/** Settings for tests and screenshots: no external catalogue, and rate limits that they never reach. */
export const offlineSettings = {
  CATALOGUE_URL: '',
  CATALOGUE_COVERS_URL: '',
  RATE_LIMITS: 'signUp:10000,usernameCheck:10000,peopleSearch:10000,calls:100000',
}

/** Empty values override the shell and `ruvo.env`, which may name a real database or mail server. */
const emptySettings = Object.fromEntries(settingNames.map(name => [name, '']))

interface ServerOptions {
  nodeArguments: string[]
  dataDir: string
  port?: number
  settings?: Record<string, string>
  /** Whether the settings of the shell apply, too. Otherwise, neither these nor those in `ruvo.env` do. */
  useShellSettings?: boolean
  /** Receives the output of the server. Without this function, only a failed start shows the output. */
  print?: (text: string) => void
}

/** Starts a server in another process, and waits until it responds. The server ends with this process at the latest. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { nodeArguments, dataDir, port = await findFreePort(), settings, useShellSettings = false, print } = options
  const address = `http://127.0.0.1:${port}`
  const server = spawn(process.execPath, nodeArguments, {
    env: {
      ...process.env, ...(!useShellSettings && emptySettings), ...settings,
      PORT: `${port}`, HOST: '127.0.0.1', DATA_DIR: dataDir,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  const handleOutput = print ?? ((text: string) => { output += text })
  for (const stream of [server.stdout, server.stderr]) stream.on('data', data => handleOutput(`${data}`))
  const kill = () => server.kill('SIGKILL')
  process.once('exit', kill)

  while (!await isResponding(address)) {
    if (server.exitCode !== null) throw new Error(`The server did not start.\n${output}`)
    await wait(50)
  }

  const stop = async () => {
    await stopProcess(server)
    process.off('exit', kill)
  }
  return { address, stop }
}

/** Lets a process finish its work, but kills it after five seconds. */
async function stopProcess(child: ChildProcess) {
  if (child.exitCode !== null) return
  child.kill('SIGTERM')
  const killLater = wait(5000, null, { ref: false }).then(() => child.kill('SIGKILL'))
  await Promise.race([once(child, 'exit'), killLater])
}

const isResponding = (address: string) => fetch(`${address}/api/version`).then(response => response.ok, () => false)

export async function findFreePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const address = probe.address()
  probe.close()
  await once(probe, 'close')
  if (typeof address === 'object' && address) return address.port
  throw new Error('No port is free.')
}
