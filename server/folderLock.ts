import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, realpath, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Keeps a second server off a data folder: two would ruin the embedded database. A socket does it, since the system
 * closes it with the process, however that ends. Its path must be short, so it doesn't stand in the folder itself.
 */
export async function lockFolder(folder: string): Promise<boolean> {
  await mkdir(folder, { recursive: true })
  const name = `ruvo-${createHash('sha256').update(await realpath(folder)).digest('hex').slice(0, 16)}`
  const path = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
  if (await answers(path)) return false
  if (process.platform !== 'win32') await rm(path, { force: true })
  const server = createServer(socket => socket.end()).listen(path)
  server.unref()
  await once(server, 'listening')
  return true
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
