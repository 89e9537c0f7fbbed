import { mkdtemp, readFile, readdir, rm, stat } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { readConfig } from '../config'
import { describeFault } from '../log'
import { openMailer } from './index'

const link = 'https://ruvo.test/reset-password?token=secret'
const message = { to: 'ada@example.org', subject: 'A new password', text: `Here: ${link}` }

afterEach(() => { vi.restoreAllMocks() })

it('keeps a message as a file for its owner alone, and logs only where it stands', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-mail-'))
  await openMailer(readConfig({ DATA_DIR: folder })).send(message)
  const [name = ''] = await readdir(join(folder, 'outbox'))
  const file = join(folder, 'outbox', name)
  expect(await readFile(file, 'utf8')).toContain(link)
  expect((await stat(file)).mode & 0o777).toBe(0o600)
  expect(log.mock.calls.flat().join()).toContain(name)
  expect(log.mock.calls.flat().join()).not.toContain('secret')
  await rm(folder, { recursive: true })
})

it('logs neither link nor address when the mail service repeats them in its refusal', async () => {
  const service = createServer(socket => {
    let isText = false
    socket.write('220 mail.test\r\n')
    socket.on('data', data => {
      if (!isText) {
        isText = `${data}`.startsWith('DATA')
        socket.write(isText ? '354 Go on\r\n' : '250 Fine\r\n')
      } else if (`${data}`.endsWith('\r\n.\r\n')) {
        socket.end(`554 No ${link} for ${message.to}\r\n`)
      }
    })
  }).listen(0, '127.0.0.1')
  await new Promise(resolve => service.once('listening', resolve))
  const { port } = service.address() as AddressInfo
  const fault: unknown = await openMailer(readConfig({ SMTP_URL: `smtp://127.0.0.1:${port}` })).send(message)
    .catch((error: unknown) => error)
  service.close()
  expect(describeFault(fault)).toMatch(/EMESSAGE 554/)
  expect(describeFault(fault)).not.toMatch(/secret|ada@/)
})
