import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, realpath, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Keeps a second server off a data folder: two would ruin the embedded database. A socket does it, since the system
 * closes it with the process, however that ends.
 */
export async function lockFolder(folder: string): Promise<boolean> {
  await mkdir(folder, { recursive: true })
  const server = createServer(socket => socket.end())
  server.listen(await socketFor(await realpath(folder))).unref()
  return once(server, 'listening').then(() => true, (error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE') return false
    throw error
  })
}

async function socketFor(folder: string): Promise<string> {
  const name = `ruvo-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'linux') return `\0${name}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  // Elsewhere it is a file, which a server that was killed leaves behind. Its path must be short.
  const file = join(tmpdir(), `${name}.sock`)
  if (!await answers(file)) await rm(file, { force: true })
  return file
}

async function answers(path: string): Promise<boolean> {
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
