import { eq, lt } from 'drizzle-orm'
import type { NotificationSwitch } from '@contract/keys'
import { oneLine } from '@contract/oneLine'
import { ago, dayMs, now } from '../clock'
import { notices } from '../db/schema'
import { describeError } from '../log'
import { MailError, type MailMessage } from '../mail'
import { interpolate, pluralize, textsIn } from '../mail/texts'
import type { Services } from '../services'
import type { Recipient } from './recipients'
import { buildUnsubscribeLink } from './unsubscribeLink'

export interface Notice {
  kind: NotificationSwitch
  /** The number of news items, for the subject and the text. */
  count: number
  /** Replaces the default text for this kind of notice. */
  text?: string
  lines?: string[]
  /** The page that the mail links to. */
  path: string
}

/**
 * Sends a mail, unless the reader has had one of this kind today. The notice is stored first, so that two servers never
 * send the same mail. If sending fails, the notice is deleted, and the next run tries again, except for rejected mails.
 */
export async function sendNotice(services: Services, reader: Recipient, notice: Notice) {
  const { db, mail } = services
  const [claimedNotice] = await db.insert(notices)
    .values({ userId: reader.id, kind: notice.kind, key: reader.day, sentAt: now() })
    .onConflictDoNothing().returning({ id: notices.id })
  if (!claimedNotice) return

  try {
    await mail.send(await buildMail(services, reader, notice))
  } catch (error) {
    // One rejected address must not stop the mails to other readers.
    if (error instanceof MailError && error.isMessageRejected) return console.error(describeError(error))
    await db.delete(notices).where(eq(notices.id, claimedNotice.id))
    throw error
  }
}

async function buildMail(
  { db, config }: Services, reader: Recipient, { kind, count, text, lines = [], path }: Notice,
): Promise<MailMessage> {
  const texts = textsIn(reader.locale)
  const unsubscribeLink = await buildUnsubscribeLink(db, config, reader.id, kind)
  const paragraphs = [
    interpolate(texts.greeting, { name: reader.name }),
    text ?? pluralize(texts[kind].text, count, reader.locale),
    lines.map(line => `– ${oneLine(line)}`).join('\n'),
    `${config.webOrigin}${path}`,
    `${texts.switchOff}\n${unsubscribeLink}`,
  ].filter(Boolean)
  return {
    to: reader.email,
    subject: pluralize(texts[kind].subject, count, reader.locale),
    text: paragraphs.join('\n\n'),
    headers: { 'List-Unsubscribe': `<${unsubscribeLink}>`, 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' },
  }
}

/** Notices are needed for a week, since `findRecipients` looks back that far. */
export async function deleteOldNotices({ db }: Services) {
  await db.delete(notices).where(lt(notices.createdAt, ago(8 * dayMs)))
}
