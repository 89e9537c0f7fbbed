import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport, type NodemailerError } from 'nodemailer'
import { runInBackground, isShuttingDown, shutdownSignal } from '../background'
import { minuteMs, now } from '../clock'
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

/** Sends mails through the configured service. Without one, stores each in a file that only its owner can read. */
export function openMailer({ smtpUrl, mailFrom, dataDir }: Config): Mailer {
  return smtpUrl ? openSmtpMailer(smtpUrl, mailFrom) : openFileMailer(join(dataDir, 'outbox'), mailFrom)
}

const timeoutMs = 10_000

function openSmtpMailer(smtpUrl: string, from: string): Mailer {
  const transport = createTransport({ url: smtpUrl, connectionTimeout: timeoutMs, greetingTimeout: timeoutMs })
  return {
    async send({ to, ...message }) {
      try {
        // An object is always one address. A string with special characters could be parsed as several.
        await transport.sendMail({ ...message, from, to: { name: '', address: to }, signal: shutdownSignal })
      } catch (error) {
        throw new MailError(error)
      }
    },
  }
}

/**
 * Sends a message that expires, and retries until then, since many services defer the first mail of a new sender. The
 * message waits in memory and is never stored, since its link gives access to an account.
 */
export async function sendWithRetries(
  timeLeftMs: number, mailer: Mailer, message: MailMessage, pauseMs = minuteMs,
): Promise<void> {
  try {
    await mailer.send(message)
  } catch (error) {
    const isTemporary = error instanceof MailError && error.isTemporary
    const hasTimeLeft = pauseMs < timeLeftMs && !isShuttingDown()
    if (!isTemporary || !hasTimeLeft) throw error
    console.error(`${error.message}. Ruvo tries again in ${pauseMs / minuteMs} min.`)
    const retry = () => sendWithRetries(timeLeftMs - pauseMs, mailer, message, 2 * pauseMs)
    setTimeout(() => runInBackground(retry), pauseMs).unref()
  }
}

const untrustedCertificate = 'its certificate is not known here: NODE_EXTRA_CA_CERTS=FILE names one to trust'

const reasonsByErrorCode: Record<string, string> = {
  ECONNREFUSED: 'nothing listens at the port of SMTP_URL',
  ERR_SSL_WRONG_VERSION_NUMBER: 'the port of SMTP_URL wants smtp:// and not smtps://',
  GREETING_TIMEOUT: 'the port of SMTP_URL may want smtps:// and not smtp://',
  DEPTH_ZERO_SELF_SIGNED_CERT: untrustedCertificate,
  SELF_SIGNED_CERT_IN_CHAIN: untrustedCertificate,
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: untrustedCertificate,
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: untrustedCertificate,
}

/** `code` is only the kind of error. `originalCode` is the system's code, such as ECONNREFUSED. */
type SmtpError = Partial<NodemailerError> & { originalCode?: string, timeoutType?: string }

/** A mail wasn't sent. Only codes are kept, since the service's response may repeat the address or a secret link. */
export class MailError extends Error {
  /** Whether the service rejected only this recipient or text, and may accept other mails. */
  readonly isMessageRejected: boolean
  /** Whether a retry may succeed, because the service is down or has asked to try later. */
  readonly isTemporary: boolean

  constructor(error: unknown) {
    const { code = '', originalCode = '', timeoutType = '', command = '', responseCode = 0, response = '' } = error as SmtpError
    const reason = reasonsByErrorCode[originalCode || timeoutType]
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
 * Many services reject the recipient when the problem is the sender. These response codes stand for a problem with the
 * sender's address, the mail system, the network or a policy, so other mails would fail as well.
 */
const concernsAllMails = /^(421|\d{3}[ -]\d\.(1\.[78]|[347]\.))/

function openFileMailer(folder: string, from: string): Mailer {
  return {
    async send({ to, subject, text, headers = {} }) {
      makeFolder(folder, 0o700)
      const timestamp = now().toISOString().replaceAll(':', '-')
      const file = join(folder, `${timestamp}-${randomUUID().slice(0, 8)}.txt`)
      const headerLines = Object.entries({ From: from, To: to, Subject: subject, ...headers })
        .map(([name, value]) => `${name}: ${value}`)
      await writeFile(file, `${headerLines.join('\n')}\n\n${text}\n`, { mode: 0o600 })
      inheritFolderOwner(file)
      console.log(`No mail service is set. The message was saved to ${file}`)
    },
  }
}
