import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport, type NodemailerError } from 'nodemailer'
import { lastMoment } from '../background'
import { now } from '../clock'
import type { Config } from '../config'

export interface Message {
  to: string
  subject: string
  text: string
  headers?: Record<string, string>
}

export interface Mailer {
  send: (message: Message) => Promise<void>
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
        await transport.sendMail({ ...message, from, to: { name: '', address: to }, signal: lastMoment })
      } catch (error) {
        throw new MailFault(error)
      }
    },
  }
}

/** A message that did not go out. The service may have repeated its address or its link, so only the codes are kept. */
export class MailFault extends Error {
  /** The service refused this recipient or this text, and may well take the next mail. */
  readonly isOfThisMail: boolean

  constructor(fault: unknown) {
    const { code = '', command = '', responseCode = 0, response = '' } = fault as Partial<NodemailerError>
    super(`A mail did not go out: ${[code, responseCode].filter(Boolean).join(' ')}`)
    this.isOfThisMail = code === 'EMESSAGE'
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
      await mkdir(folder, { recursive: true, mode: 0o700 })
      const name = `${now().toISOString().replaceAll(':', '-')}-${randomUUID().slice(0, 8)}.txt`
      const head = Object.entries({ From: from, To: to, Subject: subject, ...headers })
      const content = `${head.map(([key, value]) => `${key}: ${value}`).join('\n')}\n\n${text}\n`
      await writeFile(join(folder, name), content, { mode: 0o600 })
      console.log(`No mail service is set. The message stands in ${join(folder, name)}`)
    },
  }
}
