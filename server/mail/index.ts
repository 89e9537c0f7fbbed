import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport, type NodemailerError } from 'nodemailer'
import { runInBackground, isShuttingDown, shutdownSignal } from '../background'
import { minute, now } from '../clock'
import type { Config } from '../config'
import { inheritFolderOwner, makeFolder } from '../fileOwner'

export interface MailMessage {
  to: string
  subject: string
  text: string
  headers?: Record<string, string>
}

export interface Mailer {
  send: (message: MailMessage) => Promise<void>
}

/** Sends through the configured mail service; without one each message becomes a file that only its owner can read. */
export function openMailer({ smtpUrl, mailFrom, dataDir }: Config): Mailer {
  return smtpUrl ? mailService(smtpUrl, mailFrom) : outbox(join(dataDir, 'outbox'), mailFrom)
}

/** For a service that doesn't answer. */
const longestWait = 10_000

function mailService(smtpUrl: string, from: string): Mailer {
  const transport = createTransport({ url: smtpUrl, connectionTimeout: longestWait, greetingTimeout: longestWait })
  return {
    async send({ to, ...message }) {
      try {
        // As an object it is one address, whatever characters it holds.
        await transport.sendMail({ ...message, from, to: { name: '', address: to }, signal: shutdownSignal })
      } catch (error) {
        throw new MailError(error)
      }
    },
  }
}

/**
 * Sends a message that means nothing after a while. Many services put the first mail of a stranger off: it goes again
 * until then, and waits in memory, since its link opens an account.
 */
export async function sendWithRetries(
  time: number, mailer: Mailer, message: MailMessage, pause = minute,
): Promise<void> {
  try {
    await mailer.send(message)
  } catch (error) {
    if (!(error instanceof MailError) || !error.mayPass || pause >= time || isShuttingDown()) throw error
    console.error(`${error.message}. Ruvo tries again in ${pause / minute} min.`)
    setTimeout(() => runInBackground(() => sendWithRetries(time - pause, mailer, message, 2 * pause)), pause).unref()
  }
}

const untrusted = 'its certificate is not known here: NODE_EXTRA_CA_CERTS=FILE names one to trust'

/** What the codes of a connection that fails mean for the setting. */
const reasons: Record<string, string> = {
  ECONNREFUSED: 'nothing listens at the port of SMTP_URL',
  ERR_SSL_WRONG_VERSION_NUMBER: 'the port of SMTP_URL wants smtp:// and not smtps://',
  GREETING_TIMEOUT: 'the port of SMTP_URL may want smtps:// and not smtp://',
  DEPTH_ZERO_SELF_SIGNED_CERT: untrusted,
  SELF_SIGNED_CERT_IN_CHAIN: untrusted,
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: untrusted,
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: untrusted,
}

/** `code` is only the kind of fault. The system's own stands beside it. */
type Fault = Partial<NodemailerError> & { originalCode?: string, timeoutType?: string }

/** A message that did not go out. The service may have repeated its address or its link, so only the codes are kept. */
export class MailError extends Error {
  /** The service refused this recipient or this text, and may well take the next mail. */
  readonly isMessageRejected: boolean
  /** The service is away, or has asked to try later. */
  readonly mayPass: boolean

  constructor(fault: unknown) {
    const { code = '', originalCode = '', timeoutType = '', command = '', responseCode = 0, response = '' } = fault as Fault
    const reason = reasons[originalCode || timeoutType]
    super(`A mail did not go out: ${[code, originalCode, responseCode].filter(Boolean).join(' ')}${reason ? ` (${reason})` : ''}`)
    this.mayPass = responseCode < 500
    this.isMessageRejected = code === 'EMESSAGE'
      ? responseCode >= 500
      : code === 'EENVELOPE' && ['RCPT TO', 'API'].includes(command) && !isOfOthers.test(response)
  }
}

/**
 * Many services refuse a sender, or one who may send nothing to others, only when they hear of the recipient. By their
 * detailed codes: the address of the sender, the system, the network, its rules.
 */
const isOfOthers = /^(421|\d{3}[ -]\d\.(1\.[78]|[347]\.))/

function outbox(folder: string, from: string): Mailer {
  return {
    async send({ to, subject, text, headers = {} }) {
      makeFolder(folder, 0o700)
      const name = `${now().toISOString().replaceAll(':', '-')}-${randomUUID().slice(0, 8)}.txt`
      const head = Object.entries({ From: from, To: to, Subject: subject, ...headers })
      const content = `${head.map(([key, value]) => `${key}: ${value}`).join('\n')}\n\n${text}\n`
      const file = join(folder, name)
      await writeFile(file, content, { mode: 0o600 })
      inheritFolderOwner(file)
      console.log(`No mail service is set. The message stands in ${file}`)
    },
  }
}
