import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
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

function mailService(smtpUrl: string, from: string): Mailer {
  const transport = createTransport(smtpUrl)
  return {
    async send({ to, ...message }) {
      try {
        // As an object it is one address, whatever characters it holds.
        await transport.sendMail({ ...message, from, to: { name: '', address: to } })
      } catch (error) {
        throw new MailFault(error)
      }
    },
  }
}

/** A message that did not go out. The service may have repeated its address or its link, so only the codes are kept. */
export class MailFault extends Error {
  /** The answer of the service, from 500 on a refusal for good; null when it gave none. */
  readonly answer: number | null

  constructor(fault: unknown) {
    const { code = '', responseCode = null } = fault as { code?: string, responseCode?: number | null }
    super(`A mail did not go out: ${[code, responseCode].filter(Boolean).join(' ')}`)
    this.answer = responseCode
  }
}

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
