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
  return smtpUrl ? openSmtpMailer(smtpUrl, mailFrom) : openFileMailer(join(dataDir, 'outbox'), mailFrom)
}

/** For a service that doesn't answer. */
const timeoutMs = 10_000

function openSmtpMailer(smtpUrl: string, from: string): Mailer {
  const transport = createTransport({ url: smtpUrl, connectionTimeout: timeoutMs, greetingTimeout: timeoutMs })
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
  timeLeftMs: number, mailer: Mailer, message: MailMessage, pauseMs = minute,
): Promise<void> {
  try {
    await mailer.send(message)
  } catch (error) {
    const mayRetry = pauseMs < timeLeftMs && !isShuttingDown()
    if (!(error instanceof MailError) || !error.isTemporary || !mayRetry) throw error
    console.error(`${error.message}. Ruvo tries again in ${pauseMs / minute} min.`)
    const retry = () => sendWithRetries(timeLeftMs - pauseMs, mailer, message, 2 * pauseMs)
    setTimeout(() => runInBackground(retry), pauseMs).unref()
  }
}

const untrustedCertificate = 'its certificate is not known here: NODE_EXTRA_CA_CERTS=FILE names one to trust'

/** What the codes of a connection that fails mean for the setting. */
const reasonsByCode: Record<string, string> = {
  ECONNREFUSED: 'nothing listens at the port of SMTP_URL',
  ERR_SSL_WRONG_VERSION_NUMBER: 'the port of SMTP_URL wants smtp:// and not smtps://',
  GREETING_TIMEOUT: 'the port of SMTP_URL may want smtps:// and not smtp://',
  DEPTH_ZERO_SELF_SIGNED_CERT: untrustedCertificate,
  SELF_SIGNED_CERT_IN_CHAIN: untrustedCertificate,
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: untrustedCertificate,
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: untrustedCertificate,
}

/** `code` is only the kind of fault. The system's own stands beside it. */
type SmtpError = Partial<NodemailerError> & { originalCode?: string, timeoutType?: string }

/** A message that did not go out. The service may have repeated its address or its link, so only the codes are kept. */
export class MailError extends Error {
  /** The service refused this recipient or this text, and may well take the next mail. */
  readonly isMessageRejected: boolean
  /** The service is away, or has asked to try later. */
  readonly isTemporary: boolean

  constructor(error: unknown) {
    const { code = '', originalCode = '', timeoutType = '', command = '', responseCode = 0, response = '' } = error as SmtpError
    const reason = reasonsByCode[originalCode || timeoutType]
    const codes = [code, originalCode, responseCode].filter(Boolean).join(' ')
    super(`A mail did not go out: ${codes}${reason ? ` (${reason})` : ''}`)
    this.isTemporary = responseCode < 500
    const isTextRejected = code === 'EMESSAGE' && responseCode >= 500
    const isRecipientRejected = code === 'EENVELOPE' && ['RCPT TO', 'API'].includes(command)
      && !concernsAllMails.test(response)
    this.isMessageRejected = isTextRejected || isRecipientRejected
  }
}

/**
 * Many services refuse a sender, or one who may send nothing to others, only when they hear of the recipient. By their
 * detailed codes: the address of the sender, the system, the network, its rules.
 */
const concernsAllMails = /^(421|\d{3}[ -]\d\.(1\.[78]|[347]\.))/

function openFileMailer(folder: string, from: string): Mailer {
  return {
    async send({ to, subject, text, headers = {} }) {
      makeFolder(folder, 0o700)
      const name = `${now().toISOString().replaceAll(':', '-')}-${randomUUID().slice(0, 8)}.txt`
      const headerLines = Object.entries({ From: from, To: to, Subject: subject, ...headers })
        .map(([key, value]) => `${key}: ${value}`)
      const content = `${headerLines.join('\n')}\n\n${text}\n`
      const file = join(folder, name)
      await writeFile(file, content, { mode: 0o600 })
      inheritFolderOwner(file)
      console.log(`No mail service is set. The message stands in ${file}`)
    },
  }
}
