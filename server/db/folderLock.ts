import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { readFile, readlink, realpath, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeFolder } from '../fileOwner'
import { claimFolder } from './lockFile'

/**
 * Keeps a second server off a data folder: two would ruin the embedded database. A socket does it, since the system
 * closes it with the process, however that ends. Other containers and machines don't see it: a file does it for them.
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
  // Elsewhere it is a file, which a server that was killed leaves behind. Its path must be short.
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

/** The same for all who would see each other at this socket, and for nobody else. */
async function lockScopeOf(socketPath: string): Promise<string> {
  const network = await Promise.all([readFile('/proc/sys/kernel/random/boot_id'), readlink('/proc/self/ns/net')])
    .catch(() => [hostname()])
  return hash([socketPath, ...network].join())
}

const hash = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16)
