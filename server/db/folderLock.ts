import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { readFile, readlink, realpath, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeFolder } from '../fileOwner'
import { claimFolder } from './lockFile'

/**
 * Locks a data folder, since two servers would damage its embedded database. Returns false if another server uses it.
 * The lock is a socket, which the system closes when the process ends. Other containers and machines can't see the
 * socket, so there is also a lock file.
 */
export async function lockFolder(folder: string): Promise<boolean> {
  makeFolder(folder)
  const socketPath = await socketPathFor(await realpath(folder))
  return await bindSocket(socketPath) && await claimFolder(folder, await lockScopeOf(socketPath))
}

async function bindSocket(path: string): Promise<boolean> {
  const server = createServer(socket => socket.end())
  server.listen(path).unref()
  return once(server, 'listening').then(() => true, (error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE') return false
    throw error
  })
}

async function socketPathFor(folder: string): Promise<string> {
  const name = `ruvo-${hash(folder)}`
  if (process.platform === 'linux') return `\0${name}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  // On other systems, the socket is a file with a limited path length, which a killed server leaves behind.
  const file = join(tmpdir(), `${name}.sock`)
  if (!await isListening(file)) await rm(file, { force: true })
  return file
}

async function isListening(path: string): Promise<boolean> {
  const socket = connect(path)
  try {
    await once(socket, 'connect')
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/** Identifies the socket together with the machine and network namespace in which it is visible. */
async function lockScopeOf(socketPath: string): Promise<string> {
  const network = await Promise.all([readFile('/proc/sys/kernel/random/boot_id'), readlink('/proc/self/ns/net')])
    .catch(() => [hostname()])
  return hash([socketPath, ...network].join())
}

const hash = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)
