/*
 * Exercises mail sending from settings to outcome. Without a mail service in the settings, a
 * message ends up as a file in the outbox. With one, `captureMailError` runs a small SMTP server
 * on this machine, lets the real mailer talk to it and hands back the resulting `MailError`, whose
 * text and flags the tests inspect. Retries are tested apart from the network, with a `send` that
 * rejects each time and a clock moved by hand.
 */
import { once } from 'node:events'
import { chown, mkdtemp, readFile, readdir, rm, stat } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { hourMs } from '../clock'
import { readConfig } from '../config'
import { describeError } from '../log'
import { MailError, openMailer, sendWithRetries } from './index'

/**
 * The token is the same word as the password in `SMTP_URL` below, so one search for it in a log
 * finds either of them.
 */
const link = 'https://ruvo.test/reset-password?token=secret'
const message = { to: 'ada@example.org', subject: 'A new password', text: `Here: ${link}` }

afterEach(() => {
  vi.restoreAllMocks()
  // Other tests open real connections, so a faked `setTimeout` mustn't outlive its test.
  vi.useRealTimers()
})

it('stores a message in a file that only its owner can read, and logs only the path', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const folder = await mkdtemp(join(tmpdir(), 'ruvo-mail-'))
  // `getuid` doesn't exist on Windows, hence the optional call. Only root may give the folder to
  // another user, which shows that the file gets the folder's owner and not that of the process.
  const isRoot = process.getuid?.() === 0
  if (isRoot) await chown(folder, 1234, 1234)
  await openMailer(readConfig({ DATA_DIR: folder })).send(message)
  const [name = ''] = await readdir(join(folder, 'outbox'))
  const file = join(folder, 'outbox', name)
  expect(await readFile(file, 'utf8')).toContain(link)
  // `mode` also holds the file type. The mask keeps the permissions: 0o100600 becomes 0o600.
  expect((await stat(file)).mode & 0o777).toBe(0o600)
  if (isRoot) expect(await stat(file)).toMatchObject({ uid: 1234, gid: 1234 })
  expect(log.mock.calls.flat().join()).toContain(name)
  expect(log.mock.calls.flat().join()).not.toContain('secret')
  await rm(folder, { recursive: true })
})

/** Responses that replace the usual ones of a mail service, by command. `.` stands for the end of a text. */
type ServerResponses = Record<string, string>

/** Sends a mail to a service that rejects it with these responses, and returns the error. */
async function captureMailError(responses: ServerResponses, protocol = 'smtp'): Promise<MailError> {
  const service = createServer(socket => {
    let isText = false
    socket.write('220 mail.test\r\n')
    socket.on('data', data => {
      // The first word is the command, so `MAIL FROM:<…>` gives `MAIL`. After `DATA`, everything
      // counts as text until the line with a single dot.
      const command = isText ? '.' : /^\w+/.exec(`${data}`)?.[0] ?? ''
      // A long text can arrive in several pieces. Only the last piece gets a response.
      if (isText && !`${data}`.endsWith('\r\n.\r\n')) return
      isText = command === 'DATA'
      // The response of the test wins, then the usual one, then a plain 250. `EHLO` has to offer
      // `AUTH PLAIN`, or the client would have no way to log in.
      socket.write(`${responses[command] ?? { EHLO: '250 AUTH PLAIN', DATA: '354 Go on', AUTH: '235 Fine' }[command] ?? '250 Fine'}\r\n`)
    })
  }).listen(0, '127.0.0.1')
  await once(service, 'listening')
  const { port } = service.address() as AddressInfo
  const mailer = openMailer(readConfig({ SMTP_URL: `${protocol}://ruvo:secret@127.0.0.1:${port}` }))
  const result: unknown = await mailer.send(message).catch((error: unknown) => error)
  service.close()
  if (result instanceof MailError) return result
  throw new Error('The service accepted the mail.')
}

it('logs neither link nor address if the mail service repeats them in its response', async () => {
  const log = describeError(await captureMailError({ '.': `554 No ${link} for ${message.to}` }))
  expect(log).toMatch(/EMESSAGE 554/)
  expect(log).not.toMatch(/secret|ada@/)
})

// The flag is true if the recipient or the text is at fault, and false if the service, the login
// or the sender is. The three-digit code alone doesn't decide: 452 with 4.2.2 gives true, and 452
// with 4.3.1 gives false.
it.each<[boolean, ServerResponses]>([
  [true, { RCPT: '452 4.2.2 Mailbox full' }],
  [true, { RCPT: '550 No such user' }],
  [true, { '.': '554 5.7.1 Looks like spam' }],
  [false, { '.': '451 Try again later' }],
  [false, { AUTH: '535 5.7.8 Wrong password' }],
  [false, { MAIL: '553 5.7.1 Not your address' }],
  [false, { RCPT: '553 5.7.1 <ruvo@localhost>: Sender address rejected' }],
  [false, { RCPT: '550 5.1.8 Sender without a domain' }],
  [false, { RCPT: '452 4.3.1 The disk is full' }],
  [false, { RCPT: '421 Too busy' }],
])('isMessageRejected is %s if the mail service responds with %j', async (isMessageRejected, responses) => {
  expect((await captureMailError(responses)).isMessageRejected).toBe(isMessageRejected)
})

it.each([[451, 6], [0, 6], [550, 1]])('if the response code is %i, a link that expires in an hour is sent %i times', async (responseCode, times) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.spyOn(console, 'error').mockReturnValue()
  const send = vi.fn(() => Promise.reject(new MailError({ responseCode })))
  // The clock stands still until the next line, so this call has to settle without waiting for the
  // later attempts.
  await sendWithRetries(hourMs, { send }, message).catch(() => {})
  // Two hours go past the expiry of the link, so an attempt after it would raise the count.
  await vi.advanceTimersByTimeAsync(2 * hourMs)
  expect(send).toHaveBeenCalledTimes(times)
})

it('suggests smtp:// if the port doesn’t use TLS', async () => {
  expect((await captureMailError({}, 'smtps')).message).toContain('wants smtp://')
})

// The sender takes the host of `WEB_ORIGIN` without its port 8443, and `MAIL_FROM` overrides it.
it.each([
  [{}, 'Ruvo <ruvo@localhost>'],
  [{ WEB_ORIGIN: 'https://ruvo.example:8443/' }, 'Ruvo <ruvo@ruvo.example>'],
  [{ WEB_ORIGIN: 'https://ruvo.example', MAIL_FROM: 'books@club.example' }, 'books@club.example'],
])('with the settings %j, mails come from %s', (settings, sender) => {
  expect(readConfig(settings).mailFrom).toBe(sender)
})
